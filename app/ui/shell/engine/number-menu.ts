import { dbToGain, gainToDb } from '../../../shared/decibels.ts';
import type { ControlMenu, MenuAction } from '../model/context-menu.ts';
import { isBounded, type NumberRange, numberProblem, numberRangeOf, tidy } from '../model/number-range.ts';
import { setControlValue } from './controls.ts';

/** The small dialogs that a control's menu needs. */
export type Questions = {
  tellAbout(control: Element, title: string, sentence: string): void;
  askForNumber(control: Element, title: string, value: string, take: (answer: string) => string | undefined): void;
};

/** How an operator reads and types the values of a control. */
type Words = {
  readonly unit: string;
  /** By which the menu goes up and down. */
  readonly step: number;
  shown(value: number): number;
  taken(shown: number): number;
};

const asItIs = ({ step }: NumberRange): Words => ({ unit: '', step, shown: (value) => value, taken: tidy });

/** A fader holds a gain, and everybody speaks of it in dB. What is typed lands on the fader's nearest step. */
const inDecibels = ({ step }: NumberRange): Words => ({
  unit: ' dB',
  step: 1,
  shown: (gain) => (gain > 0 ? Math.round(10 * gainToDb(gain)) / 10 : Number.NEGATIVE_INFINITY),
  taken: (decibels) => tidy(step === 0 ? dbToGain(decibels) : Math.round(dbToGain(decibels) / step) * step),
});

/** The menu of a slider or a number field. One with `data-gain` is asked for in dB. */
export function numberMenu(control: HTMLInputElement, label: string, questions: Questions): ControlMenu {
  const range = numberRangeOf(control);
  const { min, max } = range;
  const { unit, step, shown, taken } = control.dataset.gain === undefined ? asItIs(range) : inDecibels(range);
  const inWords = (value: number) => `${shown(value)}${unit}`.replace('-Infinity', '−∞');
  const value = Number(control.value);
  const usual = control.dataset.defaultValue;
  const [less, more] = [taken(shown(value) - step), taken(shown(value) + step)];
  const bounds = `${inWords(min)} to ${inWords(max)}`;

  const set = (next: number): string | undefined => {
    const problem = numberProblem(range, next);
    if (!problem) setControlValue(control, String(next));
    return problem && (unit ? `Enter a value from ${bounds}.` : problem);
  };
  const setting = (words: string, next: number): MenuAction => ({
    label: words,
    onSelect() {
      const problem = set(next);
      if (problem) questions.tellAbout(control, label, problem);
    },
  });
  const ask = () =>
    questions.askForNumber(
      control,
      isBounded(range) ? `${label} (${unit ? bounds : `${min} to ${max}`})` : label,
      Number.isFinite(shown(value)) ? String(shown(value)) : '',
      (answer) => (answer.trim() ? set(taken(Number(answer.replace('−', '-')))) : undefined),
    );
  const copied = inWords(value);
  const copy = async () => {
    try {
      await (control.ownerDocument.defaultView ?? window).navigator.clipboard.writeText(copied);
    } catch {
      questions.tellAbout(control, label, `Clipboard unavailable. Current value: ${copied}`);
    }
  };

  const actions = [
    { label: `Set ${label} value…`, onSelect: ask },
    usual !== undefined && unit !== '' && setting(`Reset to ${inWords(Number(usual))}`, Number(usual)),
    step !== 0 && less >= min && less !== value && setting(`Decrease by ${step}${unit}`, less),
    step !== 0 && more <= max && more !== value && setting(`Increase by ${step}${unit}`, more),
    { label: 'Copy value', onSelect: () => void copy() },
    Number.isFinite(min) && setting(`Set to minimum (${inWords(min)})`, min),
    !numberProblem(range, max) && setting(`Set to maximum (${inWords(max)})`, max),
    usual !== undefined && unit === '' && setting(`Reset to default (${usual})`, Number(usual)),
  ].filter((action) => action !== false);
  const span = unit ? bounds : `${min}–${max}`;
  return { label, detail: `Current: ${copied}${isBounded(range) ? ` / range ${span}` : ''}`, actions };
}
