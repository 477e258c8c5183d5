import type { MenuAction } from '../model/context-menu.ts';
import { Signal } from '../signal.ts';
import { elementOf, hasNativeMenu } from './controls.ts';

export type ContextMenu = {
  readonly x: number;
  readonly y: number;
  readonly label: string;
  readonly detail: string | undefined;
  readonly actions: readonly MenuAction[];
  /** What was clicked: it tells the window where the menu belongs. */
  readonly element: Element;
};

export type RightClick = Pick<MouseEvent, 'clientX' | 'clientY' | 'target' | 'preventDefault' | 'stopPropagation'>;

/** The one right-click menu of the console. */
export function contextMenus() {
  const open = new Signal<ContextMenu | undefined>(undefined);
  return {
    open,
    openContextMenu(event: RightClick, label: string, actions: readonly MenuAction[], detail?: string): void {
      event.stopPropagation();
      const element = elementOf(event.target) ?? document.body;
      // A field for words has Paste, also inside a row with a menu of its own.
      const native = hasNativeMenu(element);
      if (!native) event.preventDefault();
      open.set(native ? undefined : { x: event.clientX, y: event.clientY, label, detail, actions, element });
    },
    close: () => open.set(undefined),
  };
}
