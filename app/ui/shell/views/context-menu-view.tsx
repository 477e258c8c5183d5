import { MenuItem, PointerMenu, popupPlaceOf, runAfterDeleteConfirmation } from '../../kit/index.ts';
import { contextMenus } from '../engine/context-menus.ts';
import type { MenuAction } from '../model/context-menu.ts';
import { isDestructiveLabel } from '../model/destructive-label.ts';
import { useEngine } from './use-engine.ts';
import { useSignal } from './use-signal.ts';

/** Draws the open right-click menu, in the window where it was asked for. */
export function ContextMenuView() {
  const { open, close } = useEngine(contextMenus);
  const menu = useSignal(open);
  if (!menu) return null;
  const { x, y, label, detail, actions, element } = menu;

  const choose = (action: MenuAction) => {
    close();
    if (action.asksItself || !isDestructiveLabel(action.label)) return action.onSelect();
    void runAfterDeleteConfirmation(action.onSelect, `${action.label}: ${label}`, element.ownerDocument);
  };
  return (
    <PointerMenu
      key={`${x} ${y} ${label}`}
      container={popupPlaceOf(element)}
      x={x}
      y={y}
      label={label}
      detail={detail}
      onClose={close}
    >
      {actions.map((action, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two outputs or options may have one name
        <MenuItem key={place} danger={action.danger} disabled={action.disabled} onClick={() => choose(action)}>
          {action.label}
        </MenuItem>
      ))}
    </PointerMenu>
  );
}
