import type { RightClick } from '../../shell/engine/context-menus.ts';
import { isDestructiveLabel } from '../../shell/model/destructive-label.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';

/** One that deletes asks for itself, in its own words. */
export type ClipMenuAction = { readonly label: string; readonly disabled?: boolean; readonly run: () => void };

/** Opens the menu of a clip or a pass, in the window where it was clicked. */
export function useClipMenu(): (click: RightClick, actions: readonly ClipMenuAction[]) => void {
  const open = useContextMenu();
  return (click, actions) =>
    open(
      click,
      'Clip actions',
      actions.map(({ label, disabled, run }) => ({
        label,
        disabled,
        onSelect: run,
        danger: isDestructiveLabel(label),
        asksItself: true,
      })),
    );
}
