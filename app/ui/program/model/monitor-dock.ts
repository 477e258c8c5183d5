import { isNumber, isRecordOf } from '../../../shared/check.ts';

/** In interface pixels. */
export type MonitorDockSize = { readonly width: number; readonly height: number };

/** Stands for a dock that nobody has pulled: its size comes from the window. */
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

/** Below the pictures a workspace needs this much. What a window has more is theirs. */
const WORKSPACE_HEIGHT = 575;
/** Around the two pictures: edges, tools and transport. */
const [AROUND_WIDTH, AROUND_HEIGHT] = [37, 129];
/** The transport has one line. */
const NARROWEST = 744;

/** Until an operator pulls an edge: as wide as two pictures are at that height, so that no ground stands beside them. */
function usualSize(page: MonitorDockSize): MonitorDockSize {
  const height = Math.max(defaultMonitorDockSize.height, page.height - WORKSPACE_HEIGHT);
  return { width: Math.max(NARROWEST, 2 * (height - AROUND_HEIGHT) * (16 / 9) + AROUND_WIDTH), height };
}

/** The size that a dock takes in a window. */
export function fittedDockSize(stored: MonitorDockSize, page: MonitorDockSize, minimumHeight: number): MonitorDockSize {
  const { width, height } = defaultMonitorDockSize;
  const isPulled = stored.width !== width || stored.height !== height;
  return clampMonitorDockSize(isPulled ? stored : usualSize(page), page, minimumHeight);
}

export const isMonitorDockSize = isRecordOf<MonitorDockSize>({ width: isNumber, height: isNumber });

/** The size after the edge was pulled by that much. */
export function pulled({ width, height }: MonitorDockSize, edge: DockEdge, dx: number, dy: number): MonitorDockSize {
  const across = Number(edge.includes('e')) - Number(edge.includes('w'));
  const down = Number(edge.includes('s')) - Number(edge.includes('n'));
  return { width: width + across * dx, height: height + down * dy };
}
