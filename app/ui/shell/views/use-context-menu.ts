import { contextMenus } from '../engine/context-menus.ts';
import { useEngine } from './use-engine.ts';

/** `openContextMenu`, for an `onContextMenu`. An entry that deletes asks first by itself. */
export function useContextMenu() {
  return useEngine(contextMenus).openContextMenu;
}
