import { useSyncExternalStore } from 'react';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { clampMonitorDockSize, type DockKey, type MonitorDockSize } from '../model/monitor-dock.ts';
import { resizeDock } from '../operations/resize-dock.ts';

function subscribe(changed: () => void): () => void {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
}

/** The dock's size, never larger than the window allows. */
export function useDockSize(dock: DockKey, minimumHeight: number) {
  const shell = useShell();
  const wanted = useSelected((state) => state.program.dockSizes[dock]);
  const width = useSyncExternalStore(subscribe, () => window.innerWidth);
  const height = useSyncExternalStore(subscribe, () => window.innerHeight);
  const fitted = (size: MonitorDockSize) => clampMonitorDockSize(size, { width, height }, minimumHeight);
  const resize = (size: MonitorDockSize) => void shell.run(resizeDock, dock, fitted(size));
  return [fitted(wanted), resize] as const;
}
