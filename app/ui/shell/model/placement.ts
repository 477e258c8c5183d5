import type { PanelPlacement } from './workspace.ts';

/** What changes of a panel's place. An empty text gives that measure back to the workspace. */
export type Placing = Partial<Omit<PanelPlacement, 'id'>>;

export type Size = { readonly width: number; readonly height: number };

/** Of a floating panel that was never moved. */
export const FLOATING_Z_ORDER = 40;

/** Where the workspace puts a panel. */
export const unplaced = { left: '', top: '', width: '', height: '', zIndex: '' } as const;

const px = (length: number): string => `${Math.round(length)}px`;

export function placed(layout: readonly PanelPlacement[], id: string, placing: Placing): readonly PanelPlacement[] {
  const before = layout.find((one) => one.id === id) ?? { id, ...unplaced };
  return [...layout.filter((one) => one !== before), { ...before, ...placing }];
}

export const topZOrder = (layout: readonly PanelPlacement[]): number =>
  Math.max(FLOATING_Z_ORDER, ...layout.map(({ zIndex }) => Number(zIndex) || 0));

/** Enough of the heading stays in the window to take hold of it again. */
export function movedTo(left: number, top: number, page: Size): Placing {
  return {
    left: px(Math.max(8, Math.min(page.width - 80, left))),
    top: px(Math.max(8, Math.min(page.height - 48, top))),
  };
}

export const panelEdges = [
  'top',
  'right',
  'bottom',
  'left',
  'top right',
  'bottom right',
  'bottom left',
  'top left',
] as const;
export type PanelEdge = (typeof panelEdges)[number];

/** Only the measure that is pulled: the other one goes on following the window. */
export function resizedBy({ width, height }: Size, edge: PanelEdge, dx: number, dy: number): Placing {
  const across = Number(edge.includes('right')) - Number(edge.includes('left'));
  const down = Number(edge.includes('bottom')) - Number(edge.includes('top'));
  return {
    ...(across !== 0 && { width: px(Math.max(220, width + across * dx)) }),
    ...(down !== 0 && { height: px(Math.max(58, height + down * dy)) }),
  };
}
