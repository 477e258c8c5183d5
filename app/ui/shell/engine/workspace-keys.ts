import type { Engines } from '../engines.ts';
import type { Shell } from '../shell.ts';
import { elementOf } from './controls.ts';

const FIELDS = 'input, textarea, select';
const POPUPS = 'dialog, [role="dialog"], [role="alertdialog"], [role="menu"]';
/** A question keeps the keys also when nothing in it has the focus. */
const QUESTIONS = 'dialog[open], [aria-modal="true"], [role="menu"]';
const PRESSABLE = 'button, a[href], summary, [role="button"]';
/** These listen for the arrows themselves. */
const STEERED = '[role="tab"], [aria-haspopup]';

/**
 * Lets the keyboard run the production, whichever button was clicked last; the first area that knows a key has it.
 * Fields and dialogs keep their keys. So does a control that was walked to with Tab, or nothing could be pressed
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
    if (target?.closest(POPUPS) || isAsking()) return;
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
    // Alt+Tab goes to another program, and a walk through a dialog ends with it.
    if (event.key === 'Tab') walking ||= !(event.altKey || event.metaKey || target?.closest(POPUPS));
    // After a click on a tab or a menu's button, the next arrow is meant for the song.
    else if (!walking && target?.closest(STEERED)) workspaceKeyHandler(event);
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
