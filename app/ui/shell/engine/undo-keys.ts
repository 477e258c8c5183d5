import { type KeyPress, latinKey } from '../model/key-name.ts';
import type { WorkspaceId } from '../model/workspace.ts';
import type { Shell } from '../shell.ts';
import { elementOf } from './controls.ts';
import type { WorkspaceUndo } from './workspace-undo.ts';

/** What is typed has the browser's own undo, and nothing changes behind a dialog. */
const OWN_UNDO = [
  'textarea, select, dialog, [role="dialog"], [role="alertdialog"]',
  'input:not([type="checkbox"], [type="radio"], [type="range"], [type="button"])',
].join();

type Press = KeyPress & Pick<KeyboardEvent, 'code' | 'defaultPrevented' | 'target'>;

export function undoShortcut(press: Press): 'undo' | 'redo' | undefined {
  if (press.defaultPrevented || press.altKey || !(press.ctrlKey || press.metaKey)) return undefined;
  const target = elementOf(press.target);
  if (target?.isContentEditable || target?.closest(OWN_UNDO)) return undefined;
  const key = latinKey(press).toLowerCase();
  if (key === 'z') return press.shiftKey ? 'redo' : 'undo';
  return key === 'y' ? 'redo' : undefined;
}

/** For the root of a view that answers the undo keys itself: it gets them wherever the focus is. */
export const ownUndoProps = (workspace: WorkspaceId) => ({ 'data-own-undo': workspace });

function routeUndoRedoKey(press: KeyboardEvent, shell: Shell, histories: WorkspaceUndo, page: Window): void {
  const wanted = undoShortcut(press);
  if (!wanted) return;
  press.preventDefault();
  press.stopImmediatePropagation();
  const views = page.document.querySelectorAll(`[data-own-undo="${shell.state.workspace.active}"]`);
  const view = [...views].find((candidate) => candidate.checkVisibility());
  if (view && !press.composedPath().includes(view)) {
    const { key, code, ctrlKey, metaKey, shiftKey } = press;
    view.dispatchEvent(
      new KeyboardEvent('keydown', { key, code, ctrlKey, metaKey, shiftKey, bubbles: true, cancelable: true }),
    );
  } else {
    void histories.undo(wanted === 'redo');
  }
}

/**
 * Lets the page's keys undo and redo, and tells the histories what is one step: a pull of the pointer, and all that is
 * typed in one field until somebody leaves it.
 */
export function listenForUndo(shell: Shell, histories: WorkspaceUndo, page: Window): () => void {
  const ended = new AbortController();
  const { signal } = ended;
  const early = { signal, capture: true };
  let endGesture = (): void => {};
  const begin = (): void => {
    endGesture = histories.beginGesture();
  };
  page.addEventListener('pointerdown', begin, early);
  // What a control does when it is let go still belongs to the pull; the click that follows doesn't.
  page.addEventListener('pointerup', () => void setTimeout(endGesture), early);
  for (const type of ['click', 'pointercancel']) page.addEventListener(type, () => endGesture(), early);
  let typing: number | undefined;
  const type = (): void => {
    // The letter is in the record by then, or the field has no room for it.
    setTimeout(histories.beginGesture(typing));
    typing = histories.gesture;
  };
  const leaveField = (): void => {
    typing = undefined;
  };
  page.addEventListener('beforeinput', type, early);
  page.addEventListener('focusout', leaveField, early);
  page.addEventListener('keydown', (press) => routeUndoRedoKey(press, shell, histories, page), { signal });
  return () => ended.abort();
}
