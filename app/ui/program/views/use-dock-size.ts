/*
 * Gives a dock its size for the present window, and a function that stores a new one. The wanted
 * size stays stored as it is when the window shrinks; only the returned one is fitted.
 */
import { useSyncExternalStore } from 'react';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { clampMonitorDockSize, type DockKey, fittedDockSize, type MonitorDockSize } from '../model/monitor-dock.ts';
import { resizeDock } from '../operations/resize-dock.ts';

function subscribe(changed: () => void): () => void {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
}

/** The dock's size, never larger than the window allows. */
export function useDockSize(dock: DockKey, minimumHeight: number) {
  const shell = useShell();
  const wanted = useSelected((state) => state.program.dockSizes[dock]);
  // Width and height are read apart because a snapshot must compare equal until it changes; a new
  // object each time would render without end.
  const width = useSyncExternalStore(subscribe, () => window.innerWidth);
  const height = useSyncExternalStore(subscribe, () => window.innerHeight);
  const page = { width, height };
  const resize = (size: MonitorDockSize) =>
    void shell.run(resizeDock, dock, clampMonitorDockSize(size, page, minimumHeight));
  return [fittedDockSize(wanted, page, minimumHeight), resize] as const;
}
