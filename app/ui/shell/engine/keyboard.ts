import type { Engine, EngineMaker } from '../engines.ts';
import { Signal } from '../signal.ts';
import { elementOf, isInput, isTextArea } from './controls.ts';

const SET_AT_A_STROKE = ['button', 'checkbox', 'color', 'file', 'radio', 'range', 'reset', 'submit'];

/** Who types looks up within this time, once the field is gone. */
const PAUSE_MS = 1500;

const MODIFIERS = ['Alt', 'AltGraph', 'CapsLock', 'Control', 'Meta', 'Shift'];

const isWrittenIn = (element: HTMLElement): boolean =>
  element.isContentEditable || isTextArea(element) || (isInput(element) && !SET_AT_A_STROKE.includes(element.type));

const isThere = (field: HTMLElement): boolean =>
  field.isConnected && field.checkVisibility({ visibilityProperty: true }) && !field.matches(':disabled');

const panelOf = (target: EventTarget | null): string | undefined =>
  elementOf(target)?.closest<HTMLElement>('[data-panel]')?.dataset.panel;

/**
 * Whose the keyboard is: the field's that somebody writes in, or the service's. Only the operator's own hand passes it
 * on, never what a phone, a pad or a snapshot does.
 */
export class Keyboard implements Engine {
  /** The panel that somebody writes in. `useWhileWriting` keeps in it what stands there. */
  readonly panel = new Signal<string | undefined>(undefined);
  /** The field that the operator has asked for, until it is there and has the caret (`useCaret`). */
  readonly wanted = new Signal<string | undefined>(undefined);

  /** To be called before any other listener: letters whose field went away under the hands reach nobody else. */
  listen(page: Window): () => void {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    /** The last thing that the operator did was to leave the field. */
    let isLeaving = false;
    let isByPointer = false;
    /** The field that was left by no act of the operator's, and when; then the last letter that was meant for it. */
    let lost: { readonly field: HTMLElement; readonly at: number } | undefined;

    const leave = () => {
      isLeaving = true;
      lost = undefined;
    };

    page.addEventListener(
      'pointerdown',
      () => {
        isByPointer = true;
        leave();
      },
      options,
    );

    // The arrow of a number, which gives the keys back: nobody writes there. A fader sets fields too, and is no hand.
    page.addEventListener('change', ({ isTrusted }) => isTrusted && isByPointer && leave(), options);

    page.addEventListener(
      'focusin',
      ({ target }) => {
        const entered = elementOf(target);
        if (!entered || !isWrittenIn(entered)) return;
        isLeaving = false;
        lost = undefined;
        this.panel.set(panelOf(entered));
      },
      options,
    );

    page.addEventListener(
      'focusout',
      ({ target, relatedTarget, timeStamp }) => {
        const field = elementOf(target);
        // Another window came to the front: whoever returns writes on.
        if (!field || page.document.activeElement === field) return;
        if (isWrittenIn(field) && !isLeaving) lost = { field, at: timeStamp };
        // A button beside the field must not go away under the pointer that presses it.
        if (panelOf(relatedTarget) !== this.panel.get()) this.panel.set(undefined);
      },
      options,
    );

    page.addEventListener(
      'keydown',
      (press) => {
        isByPointer = false;
        const { key, target, timeStamp } = press;
        const isDone = key === 'Tab' || key === 'Escape';
        if (isDone || (key === 'Enter' && !lost && isInput(elementOf(target) ?? page.document.body))) return leave();
        isLeaving = false;
        if (!lost || MODIFIERS.includes(key)) return;
        const { field, at } = lost;
        const isFree = page.document.activeElement === page.document.body;
        if (timeStamp - at > PAUSE_MS || (isThere(field) && !isFree)) {
          lost = undefined;
          return;
        }
        press.stopImmediatePropagation();
        // It was out of reach for a moment, as while a snapshot is recalled. The letter follows the caret.
        if (isThere(field)) return field.focus();
        lost = { field, at: timeStamp };
        press.preventDefault();
      },
      options,
    );
    return () => listening.abort();
  }

  close(): void {}
}

export const keyboard: EngineMaker<Keyboard> = () => new Keyboard();
