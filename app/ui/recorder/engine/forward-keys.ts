import { elementOf } from '../../shell/engine/controls.ts';
import { isTypingTarget } from './typing-target.ts';

/** They use Space, Enter or the arrows themselves. */
const CONTROLS = 'button, a[href], summary, [role="slider"], [role="tab"]';

const walkedTo = new WeakSet<Event>();

/** Space or Enter on a button that was walked to with Tab: nothing could be pressed without a mouse otherwise. */
export const pressesControl = (press: KeyboardEvent): boolean =>
  walkedTo.has(press) && ['Enter', ' '].includes(press.key);

/**
 * While the panel is shown its transport has the keys, wherever the focus is in its page: a press is sent to `listener`
 * first. Fields keep theirs, and so does a control that was walked to with Tab. Ends with the returned function.
 */
export function forwardKeys(page: Document, panel: HTMLElement, listener: () => Element | null): () => void {
  const ended = new AbortController();
  const { signal } = ended;
  const copies = new WeakSet<Event>();
  const frame = panel.closest('section') ?? panel;
  let walking = false;
  let wasLastPressed = page !== document;
  // A click on its heading, or a key of the production, leaves the focus nowhere. Ctrl+Z is then not the mixer's.
  const isWorkedIn = (target: Element | null) => (target === page.body ? wasLastPressed : frame.contains(target));

  function forward(press: KeyboardEvent): void {
    const [target, receiver] = [elementOf(press.target), listener()];
    const { key, code, repeat, shiftKey, ctrlKey, metaKey, altKey } = press;
    if (key === 'Tab') walking = true;
    if (copies.has(press) || press.defaultPrevented || press.isComposing || isTypingTarget(target)) return;
    if (walking && target?.closest(CONTROLS)) return void walkedTo.add(press);
    if (!receiver || receiver.contains(target ?? null)) return;
    if ((ctrlKey || metaKey || altKey) && !isWorkedIn(target ?? null)) return;
    const keys = { key, code, repeat, shiftKey, ctrlKey, metaKey, altKey };
    const copy = new KeyboardEvent('keydown', { ...keys, bubbles: true, cancelable: true });
    copies.add(copy);
    if (receiver.dispatchEvent(copy)) return;
    press.preventDefault();
    press.stopPropagation();
  }

  page.addEventListener('keydown', forward, { capture: true, signal });
  // The production hears the press itself, if the panel leaves it: twice would undo a fade to black.
  page.addEventListener('keydown', (press) => copies.has(press) && press.stopPropagation(), { signal });
  const notePointer = ({ target }: PointerEvent) => {
    walking = false;
    wasLastPressed = frame.contains(elementOf(target) ?? null);
  };
  page.addEventListener('pointerdown', notePointer, { capture: true, signal });
  return () => ended.abort();
}
