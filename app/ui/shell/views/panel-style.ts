import type { CSSProperties } from 'react';
import { FLOATING_Z_ORDER } from '../model/placement.ts';
import type { PanelPlacement } from '../model/workspace.ts';

/** Bounds hold against a row or column that would stretch or squeeze the panel; a size alone would not. */
export function dockedStyle(placement: PanelPlacement | undefined, minimized: boolean): CSSProperties {
  const width = placement?.width && `min(${placement.width}, 100vw - 20px)`;
  const height = !minimized && placement?.height;
  return {
    ...(width && { width, minWidth: width, maxWidth: width }),
    ...(height && { height, minHeight: height, maxHeight: height }),
  };
}

const second = 'min(808px, 100vw - 480px)';

const startPlaces: Readonly<Record<string, { readonly top: number; readonly left: string; readonly width: string }>> = {
  'compositor-preview': { top: 112, left: '24px', width: '760px' },
  'compositor-tools': { top: 112, left: second, width: '440px' },
  'compositor-selected': { top: 520, left: second, width: '440px' },
  'compositor-timeline': { top: 760, left: '24px', width: '760px' },
  'user-uploads': { top: 112, left: 'calc(100vw - 384px)', width: '360px' },
};

/** A place from a larger window is drawn inside this one. */
export function floatingStyle(id: string, placement: PanelPlacement | undefined, minimized: boolean): CSSProperties {
  const start = startPlaces[id];
  const top = placement?.top ? `min(${placement.top}, 100vh - 48px)` : `min(${start?.top}px, 100vh - 276px)`;
  return {
    position: 'fixed',
    top,
    left: `min(${placement?.left || start?.left}, 100vw - 80px)`,
    zIndex: placement?.zIndex || FLOATING_Z_ORDER,
    width: placement?.width || start?.width,
    minWidth: 320,
    maxWidth: 'calc(100vw - 32px)',
    borderColor: 'var(--line-strong)',
    boxShadow: '0 12px 32px var(--shade)',
    ...(!minimized && {
      height: placement?.height || undefined,
      minHeight: 260,
      maxHeight: `min(100vh - 96px, 100vh - 16px - ${top})`,
    }),
  };
}
