import { useCallback, useEffect, useState } from 'react';
import { useServices } from '../../shell/use-services.ts';
import {
  clampMonitorDockSize,
  defaultMonitorDockSize,
  isMonitorDockSize,
  type MonitorDockSize,
} from '../model/monitor-dock.ts';

const page = (): MonitorDockSize => ({ width: window.innerWidth, height: window.innerHeight });

/** The dock's size, kept on this computer and never larger than the window allows. */
export function useDockSize(storageKey: string, minimumHeight: number) {
  const { storage } = useServices();
  const [size, show] = useState(() => {
    const stored = storage.get(storageKey);
    const wanted = isMonitorDockSize(stored) ? stored : defaultMonitorDockSize;
    return clampMonitorDockSize(wanted, page(), minimumHeight);
  });

  useEffect(() => {
    const fit = () => show((current) => clampMonitorDockSize(current, page(), minimumHeight));
    window.addEventListener('resize', fit);
    return () => window.removeEventListener('resize', fit);
  }, [minimumHeight]);

  const resize = useCallback(
    (wanted: MonitorDockSize) => {
      const next = clampMonitorDockSize(wanted, page(), minimumHeight);
      show(next);
      storage.set(storageKey, next).catch(() => {});
    },
    [storage, storageKey, minimumHeight],
  );
  return [size, resize] as const;
}
