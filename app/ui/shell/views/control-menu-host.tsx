import type { ComponentProps, MouseEvent } from 'react';
import { contextMenus } from '../engine/context-menus.ts';
import { elementAt } from '../engine/controls.ts';
import type { MenuAction } from '../model/context-menu.ts';
import { ContextMenuView } from './context-menu-view.tsx';
import { useControlMenu } from './use-control-menu.ts';
import { useEngine, useEngines } from './use-engine.ts';
import { useShell } from './use-shell.ts';

/** Answers every right-click that no view inside it took: with the control's menu, else with that of an area. */
export function ControlMenuHost({ children, ...box }: ComponentProps<'div'>) {
  const shell = useShell();
  const engines = useEngines();
  const { openContextMenu, close } = useEngine(contextMenus);
  const menuAt = useControlMenu();

  const openWorkspaceMenu = (click: MouseEvent) => {
    const element = elementAt(click);
    if (click.defaultPrevented || !element) return;
    // TAKE is not offered from behind a question.
    const behind = () =>
      element.closest('dialog, [role="dialog"]')
        ? undefined
        : engines.areas.map((area) => area.spaceMenu?.(shell, engines)).find(Boolean);
    const menu = menuAt(element) ?? behind();
    if (!menu || menu.native) close();
    else openContextMenu(click, menu.label, menu.actions, menu.detail);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only hears what comes up from the controls inside
    <div {...box} onContextMenu={openWorkspaceMenu}>
      {children}
      <ContextMenuView />
    </div>
  );
}

type ControlMenuRegionProps = ComponentProps<'div'> & {
  readonly label: string;
  readonly detail?: string;
  readonly actions: readonly MenuAction[];
};

/** The `onContextMenu` of a region that can't be a box of its own, as a table's row. */
export function useRegionMenu(label: string, actions: readonly MenuAction[], detail?: string) {
  const { openContextMenu } = useEngine(contextMenus);
  const menuAt = useControlMenu();

  return (click: MouseEvent): void => {
    const element = elementAt(click);
    if (click.defaultPrevented || !element) return;
    const menu = menuAt(element, element.closest('input, select') !== null);
    if (menu?.native) return;
    const byLabel = new Map([...(menu?.actions ?? []), ...actions].map((action) => [action.label, action]));
    openContextMenu(click, label, [...byLabel.values()], detail);
  };
}

/** Adds its own entries to the menu of whatever is right-clicked inside it. Fields keep theirs above them. */
export function ControlMenuRegion({ label, detail, actions, ...box }: ControlMenuRegionProps) {
  // biome-ignore lint/a11y/noStaticElementInteractions: as the host
  return <div {...box} onContextMenu={useRegionMenu(label, actions, detail)} />;
}
