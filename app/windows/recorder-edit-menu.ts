import type { EditCommand, PlatformWindow } from '../platform/platform.ts';

/** The key that the page gets, with Ctrl held. */
const keys: Readonly<Record<EditCommand, string>> = {
  undo: 'z',
  redo: 'y',
  cut: 'x',
  copy: 'c',
  paste: 'v',
  selectAll: 'a',
};

/** An entry of the Edit menu: the workspace may take it, and what it leaves the browser does. Never fails. */
export async function recorderEdit(window: PlatformWindow | undefined, command: EditCommand): Promise<void> {
  if (!window || window.isDestroyed) return;
  const isHistory = command === 'undo' || command === 'redo';
  const offer = `(${offerKey})(${JSON.stringify(keys[command])}, ${isHistory})`;
  const isTaken = await window.evaluate<boolean>(offer, { userGesture: true }).catch(() => false);
  if (!isTaken && !window.isDestroyed) await window.edit(command).catch(() => {});
}

/** Runs in the page. The workspace has a history everywhere, a clipboard of its own only in the song recorder. */
function offerKey(key: string, isHistory: boolean): boolean {
  const element = document.activeElement ?? document.body;
  const fields = 'textarea, select, input:not([type=checkbox], [type=radio], [type=range], [type=button])';
  const texts = '[contenteditable]:not([contenteditable=false]), dialog, [role=dialog], [role=alertdialog]';
  if (!element || element.closest(`${fields}, ${texts}`)) return false;
  if (!isHistory && !element.closest('.daw-recorder')) return false;
  const press = { key, code: `Key${key.toUpperCase()}`, ctrlKey: true, bubbles: true, cancelable: true };
  return !element.dispatchEvent(new KeyboardEvent('keydown', press));
}
