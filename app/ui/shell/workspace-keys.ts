import type { Area } from './area.ts';
import type { Shell } from './shell.ts';

/** What stands here keeps its keys for itself: words that are typed, and a question that waits for its answer. */
const OWN_KEYS = 'input, textarea, select, dialog, [role="dialog"], [role="alertdialog"], [role="menu"]';

/** Lets the keyboard run the production, whichever button was pressed last. The first area that knows a key has it. */
export function listenForKeys(shell: Shell, areas: readonly Area[], page: Window): () => void {
  const press = (event: KeyboardEvent): void => {
    const target = event.target as HTMLElement | null;
    if (event.defaultPrevented || event.isComposing || target?.isContentEditable || target?.closest?.(OWN_KEYS)) return;
    for (const area of areas) {
      const action = area.keys?.(event);
      if (!action) continue;
      event.preventDefault();
      action(shell);
      return;
    }
  };
  page.addEventListener('keydown', press);
  return () => page.removeEventListener('keydown', press);
}
