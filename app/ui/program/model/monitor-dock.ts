import { isNumber, isRecordOf } from '../../../shared/check.ts';

/** In interface pixels. */
export type MonitorDockSize = { readonly width: number; readonly height: number };

export const defaultMonitorDockSize: MonitorDockSize = { width: 840, height: 330 };

/** The docks, each by the key under which this computer keeps its size. */
export const dockKeys = [
  'corvellan-monitor-dock-size-v1',
  'corvellan-streaming-dock-size-v1',
  'corvellan-compositor-dock-size-v1',
] as const;
export type DockKey = (typeof dockKeys)[number];

export type DockSizes = Readonly<Record<DockKey, MonitorDockSize>>;

export const defaultDockSizes: DockSizes = {
  'corvellan-monitor-dock-size-v1': defaultMonitorDockSize,
  'corvellan-streaming-dock-size-v1': defaultMonitorDockSize,
  'corvellan-compositor-dock-size-v1': defaultMonitorDockSize,
};

export const monitorDockResizeEdges = ['n', 'ne', 'e', 'se', 's', 'sw', 'w', 'nw'] as const;
export type DockEdge = (typeof monitorDockResizeEdges)[number];

/** Leaves room for the controls beside the dock and for the workspace below it. */
export function clampMonitorDockSize(
  { width, height }: MonitorDockSize,
  page: MonitorDockSize,
  minimumHeight = 200,
): MonitorDockSize {
  const widest = Math.max(280, page.width - (page.width > 760 ? 280 : 32));
  const highest = Math.max(160, Math.floor(page.height / 2));
  return {
    width: Math.round(Math.min(widest, Math.max(Math.min(360, widest), width))),
    height: Math.round(Math.min(highest, Math.max(Math.min(minimumHeight, highest), height))),
  };
}

export const isMonitorDockSize = isRecordOf<MonitorDockSize>({ width: isNumber, height: isNumber });

/** The size after the edge was pulled by that much. */
export function pulled({ width, height }: MonitorDockSize, edge: DockEdge, dx: number, dy: number): MonitorDockSize {
  const across = Number(edge.includes('e')) - Number(edge.includes('w'));
  const down = Number(edge.includes('s')) - Number(edge.includes('n'));
  return { width: width + across * dx, height: height + down * dy };
}
