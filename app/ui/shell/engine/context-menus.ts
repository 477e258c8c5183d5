import type { MenuAction } from '../model/context-menu.ts';
import { Signal } from '../signal.ts';

export type ContextMenu = {
  readonly x: number;
  readonly y: number;
  readonly label: string;
  readonly detail: string | undefined;
  readonly actions: readonly MenuAction[];
  /** The page of the window where it was asked for. */
  readonly document: Document;
};

export type RightClick = Pick<MouseEvent, 'clientX' | 'clientY' | 'target' | 'preventDefault' | 'stopPropagation'>;

/** The one right-click menu of the console. */
export function contextMenus() {
  const open = new Signal<ContextMenu | undefined>(undefined);
  return {
    open,
    openContextMenu(event: RightClick, label: string, actions: readonly MenuAction[], detail?: string): void {
      event.preventDefault();
      event.stopPropagation();
      const page = (event.target as Node | null)?.ownerDocument ?? document;
      open.set({ x: event.clientX, y: event.clientY, label, detail, actions, document: page });
    },
    close: () => open.set(undefined),
  };
}
