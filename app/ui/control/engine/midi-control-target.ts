import {
  controlLabel,
  enabledOptions,
  isDisabled,
  isInput,
  isListBox,
  midiControlDocuments,
  setControlValue,
} from '../../shell/engine/controls.ts';
import { isBounded, numberRangeOf } from '../../shell/model/number-range.ts';
import { valueWithin } from '../model/parameter-binding.ts';

/** A control on screen, as a controller works it. */
export type MidiControlTarget = {
  readonly element: HTMLElement;
  readonly id: string;
  readonly label: string;
  /** Takes any value, or acts on a press. */
  readonly kind: 'continuous' | 'trigger';
  /** It is in sight, and still means what it meant when it was chosen. */
  learnable(): boolean;
  enabled(): boolean;
  /** From 0 to 127. */
  apply(value: number): void;
};

type Drive = Pick<MidiControlTarget, 'kind' | 'apply'> & { isUnchanged?(): boolean };

const scopeOf = (element: Element): string =>
  element.closest<HTMLElement>('[data-midi-scope]')?.dataset.midiScope ?? '';

/** Stays the same when the view is built anew. */
export function controlMidiId(element: HTMLElement): string {
  const type = element.getAttribute('type') ?? '';
  return element.dataset.midiId ?? JSON.stringify([scopeOf(element), element.tagName, type, controlLabel(element)]);
}

/** Nothing for a control that no controller can work. */
export function midiControlTarget(element: HTMLElement): MidiControlTarget | undefined {
  const drive = element.closest('[data-midi-block]') ? undefined : driveOf(element);
  if (!drive) return undefined;
  const page = element.ownerDocument;
  midiControlDocuments.add(page);
  const id = controlMidiId(element);
  const scope = scopeOf(element);
  const learnable = () =>
    !page.hidden && element.checkVisibility() && controlMidiId(element) === id && scopeOf(element) === scope;
  const enabled = () => learnable() && !isDisabled(element) && (drive.isUnchanged?.() ?? true);
  return { element, id, label: controlLabel(element), kind: drive.kind, learnable, enabled, apply: drive.apply };
}

/** The one control in sight that goes by the id. Of two, either might be the wrong one. */
export function resolveMidiControl(id: string): MidiControlTarget | undefined {
  for (const page of midiControlDocuments) if (page.defaultView?.closed !== false) midiControlDocuments.delete(page);
  const [found, another] = [...new Set([document, ...midiControlDocuments])]
    .flatMap((page) => [
      ...page.querySelectorAll<HTMLElement>('input, select, [data-midi-learn], [data-midi-continuous]'),
    ])
    .filter((element) => element.checkVisibility() && controlMidiId(element) === id);
  return found && !another ? midiControlTarget(found) : undefined;
}

function driveOf(element: HTMLElement): Drive | undefined {
  if (isInput(element) && ['range', 'number'].includes(element.type)) return numberDrive(element);
  if (element.dataset.midiContinuous === 'true') return customDrive(element);
  if (isListBox(element)) return listDrive(element);
  const isChoice = isInput(element) && ['checkbox', 'radio'].includes(element.type);
  if (isChoice || element.dataset.midiLearn === 'true') return { kind: 'trigger', apply: () => element.click() };
  return undefined;
}

function numberDrive(input: HTMLInputElement): Drive | undefined {
  const range = numberRangeOf(input);
  if (input.readOnly || !isBounded(range) || range.min >= range.max) return undefined;
  return { kind: 'continuous', apply: (value) => setControlValue(input, String(valueWithin(range, value))) };
}

/** A slider of a view's own making hears an `input` event whose detail is the value. */
function customDrive(element: HTMLElement): Drive | undefined {
  const [min, max] = [Number(element.ariaValueMin ?? Number.NaN), Number(element.ariaValueMax ?? Number.NaN)];
  if (!Number.isFinite(max - min) || min >= max) return undefined;
  const isLogarithmic = element.dataset.midiLog === 'true' && min > 0;
  return {
    kind: 'continuous',
    apply(value) {
      const detail = isLogarithmic ? min * (max / min) ** (value / 127) : min + ((max - min) * value) / 127;
      element.dispatchEvent(new CustomEvent('input', { bubbles: true, detail }));
    },
  };
}

function listDrive(list: HTMLSelectElement): Drive | undefined {
  const choices = () => enabledOptions(list).map(({ value }) => value);
  const atFirst = choices();
  if (atFirst.length < 2) return undefined;
  return {
    kind: 'continuous',
    isUnchanged: () => JSON.stringify(choices()) === JSON.stringify(atFirst),
    apply(value) {
      const choice = atFirst[Math.round((value / 127) * (atFirst.length - 1))];
      // A hand can't choose what is chosen; a knob would, with every degree.
      if (choice !== undefined && choice !== list.value) setControlValue(list, choice);
    },
  };
}
