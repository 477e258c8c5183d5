import { MenuItem, PointerMenu, runAfterDeleteConfirmation } from '../../kit/index.ts';
import { contextMenus } from '../engine/context-menus.ts';
import type { MenuAction } from '../model/context-menu.ts';
import { isDestructiveLabel } from '../model/destructive-label.ts';
import { useEngine } from '../use-engine.ts';
import { useSignal } from '../use-signal.ts';

/** Draws the open right-click menu, in the window where it was asked for. */
export function ContextMenuView() {
  const { open, close } = useEngine(contextMenus);
  const menu = useSignal(open);
  if (!menu) return null;
  const { x, y, label, detail, actions, document: page } = menu;

  const choose = (action: MenuAction) => {
    close();
    if (!isDestructiveLabel(action.label)) return action.onSelect();
    void runAfterDeleteConfirmation(action.onSelect, `${action.label}: ${label}`, page);
  };
  return (
    <PointerMenu key={`${x} ${y} ${label}`} page={page} x={x} y={y} label={label} detail={detail} onClose={close}>
      {actions.map((action, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two outputs or options may have one name
        <MenuItem key={place} danger={action.danger} disabled={action.disabled} onClick={() => choose(action)}>
          {action.label}
        </MenuItem>
      ))}
    </PointerMenu>
  );
}
