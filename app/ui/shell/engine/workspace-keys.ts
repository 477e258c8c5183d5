import { arrowKeys } from '../../../shared/arrow-keys.ts';
import type { Engines } from '../engines.ts';
import type { Shell } from '../shell.ts';
import { elementOf } from './controls.ts';

const FIELDS = 'input, textarea, select';
/** A question keeps the keys also when nothing in it has the focus. */
const QUESTIONS = 'dialog[open], [role="alertdialog"], [aria-modal="true"], [role="menu"]';
/** The service goes on around it: its buttons are like those of the page, and Escape closes it. */
const BOX = '[role="dialog"]';
const PRESSABLE = 'button, a[href], summary, [role="button"]';
/** These keep the arrows for themselves. */
const STEERED = `[role="tab"], [aria-haspopup], ${BOX}`;
const KNOB = '[role="slider"]';

/**
 * Lets the keyboard run the production, whichever button was clicked last; the first area that knows a key has it.
 * Fields and questions keep their keys. So does a control that was walked to with Tab, or nothing could be pressed
 * without a mouse. Escape hands the keys back to the production.
 */
export function listenForKeys(shell: Shell, engines: Engines, page: Window): () => void {
  let walking = false;
  /** The desktop program cancels the browser's own keys, F5 for one, before any view hears them. They are still free. */
  let cameCancelled = false;
  const isAsking = () => [...page.document.querySelectorAll(QUESTIONS)].some((one) => one.checkVisibility());

  function workspaceKeyHandler(event: KeyboardEvent): void {
    const target = elementOf(event.target);
    if ((event.defaultPrevented && !cameCancelled) || event.isComposing) return;
    if (isAsking() || (event.key === 'Escape' && target?.closest(BOX))) return;
    const inField = target?.isContentEditable || target?.closest(FIELDS);
    const pressesControl = walking && ['Enter', ' '].includes(event.key) && target?.closest(PRESSABLE);
    const action = inField || pressesControl ? undefined : keyAction(event);
    if (!action && event.key !== 'Escape') return;
    // Also after a click: the key would light the control's focus ring, as if the next Enter were its own.
    target?.blur();
    walking = false;
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  }

  function keyAction(press: KeyboardEvent): (() => void) | undefined {
    for (const area of engines.areas) {
      const action = area.keys?.(press, shell, engines);
      if (action) return action;
    }
    return undefined;
  }

  function beforeViews(event: KeyboardEvent): void {
    cameCancelled = event.defaultPrevented;
    const target = elementOf(event.target);
    // Alt+Tab goes to another program, and a walk through a question or a box ends with it.
    if (event.key === 'Tab') walking ||= !(event.altKey || event.metaKey || target?.closest(QUESTIONS));
    else if (event.key === 'Escape' && target?.closest(BOX)) walking = false;
    // After a click on a tab, a menu's button or in a box, the next arrow is meant for the song; on a knob, for that.
    else if (!walking && target?.closest(STEERED) && !(event.key in arrowKeys && target.closest(KNOB))) {
      workspaceKeyHandler(event);
    }
  }

  const listening = new AbortController();
  const { signal } = listening;
  const stopWalking = () => {
    walking = false;
  };
  page.addEventListener('pointerdown', stopWalking, { capture: true, signal });
  page.addEventListener('keydown', beforeViews, { capture: true, signal });
  page.addEventListener('keydown', workspaceKeyHandler, { signal });
  return () => listening.abort();
}
