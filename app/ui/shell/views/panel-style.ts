import type { CSSProperties } from 'react';
import { FLOATING_Z_ORDER } from '../model/placement.ts';
import type { PanelPlacement } from '../model/workspace.ts';

/**
 * Bounds hold against a row or column that would stretch or squeeze the panel; a size alone would not. A place with less
 * room than the panel was pulled to says so: `--widest-panel`, `--highest-panel`.
 */
export function dockedStyle(placement: PanelPlacement | undefined, minimized: boolean): CSSProperties {
  const width = placement?.width && `min(${placement.width}, var(--widest-panel, 100vw - 20px))`;
  const height =
    !minimized && placement?.height && `min(${placement.height}, var(--highest-panel, ${placement.height}))`;
  return {
    ...(width && { width, minWidth: width, maxWidth: width }),
    ...(minimized && { minHeight: 0 }),
    ...(height && { height, minHeight: height, maxHeight: height }),
  };
}

/** Where a floating panel stands until it is dragged. */
export type StartPlace = {
  readonly top: string;
  readonly left: string;
  readonly width: string;
  readonly height: string;
};

/** Below the bar, however many lines it has. */
export const WORKSPACE_HEIGHT = 'anchor-size(--workspace height)';

/** A place from a larger window is drawn inside this one. */
export function floatingStyle(
  start: StartPlace | undefined,
  placement: PanelPlacement | undefined,
  minimized: boolean,
): CSSProperties {
  return {
    position: 'fixed',
    top: `min(${placement?.top || start?.top}, 100vh - 48px)`,
    left: `min(${placement?.left || start?.left}, 100vw - 80px)`,
    zIndex: placement?.zIndex || FLOATING_Z_ORDER,
    width: placement?.width || start?.width,
    minWidth: 320,
    maxWidth: 'calc(100vw - 32px)',
    borderColor: 'var(--line-strong)',
    boxShadow: '0 12px 32px var(--shade)',
    minHeight: minimized ? 0 : `min(260px, ${WORKSPACE_HEIGHT} / 2 - 12px)`,
    ...(!minimized && {
      height: placement?.height || start?.height,
      maxHeight: 'calc(100vh - 96px)',
    }),
  };
}
