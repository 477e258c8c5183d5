import type { CSSProperties } from 'react';
import { FLOATING_Z_ORDER } from '../model/placement.ts';
import type { PanelPlacement } from '../model/workspace.ts';

/** Bounds hold against a row or column that would stretch or squeeze the panel; a size alone would not. */
export function dockedStyle(placement: PanelPlacement | undefined, minimized: boolean): CSSProperties {
  const width = placement?.width && `min(${placement.width}, 100vw - 20px)`;
  const height = !minimized && placement?.height;
  return {
    ...(width && { width, minWidth: width, maxWidth: width }),
    ...(minimized && { minHeight: 0 }),
    ...(height && { height, minHeight: height, maxHeight: height }),
  };
}

type StartPlace = { readonly top: string; readonly left: string; readonly width: string; readonly height: string };

/** Below the bar, however many lines it has: a low window divides what is left between the two rows. */
const space = 'anchor-size(--workspace height)';
const lowerStart = `max(${space} - 304px, ${space} / 2 + 4px)`;
const upper = { top: 'calc(anchor(--workspace top) + 10px)', height: `calc(${lowerStart} - 20px)` };
const lower = { top: `calc(anchor(--workspace top) + ${lowerStart})`, height: `min(268px, ${space} / 2 - 12px)` };
const first = { left: '24px', width: 'min(760px, 100vw - 512px)' };
const second = { left: 'min(808px, 100vw - 480px)', width: '440px' };

/** The upper row has a fifth panel now and then; its workspace says so, and how wide they are then. */
const [besideTools, toolsWidth] = ['(var(--fifth-panel, 8px) - 8px)', 'var(--second-panel, 440px)'];
const toolsLeft = `min(808px, 100vw - 40px - ${besideTools} - ${toolsWidth})`;
const fifth = { ...upper, left: 'calc(100vw - 24px - var(--fifth-panel))', width: 'var(--fifth-panel)' };

const startPlaces: Readonly<Record<string, StartPlace>> = {
  'compositor-preview': { ...upper, left: '24px', width: `min(760px, ${toolsLeft} - 32px)` },
  'compositor-tools': { ...upper, left: toolsLeft, width: toolsWidth },
  'compositor-selected': { ...second, ...lower },
  'compositor-timeline': { ...first, ...lower },
  'live-text': {
    ...fifth,
    top: `calc(${upper.top} + var(--below-uploads, 0px))`,
    height: `calc(${upper.height} - var(--below-uploads, 0px))`,
  },
  'user-uploads': fifth,
};

/** A place from a larger window is drawn inside this one. */
export function floatingStyle(id: string, placement: PanelPlacement | undefined, minimized: boolean): CSSProperties {
  const start = startPlaces[id];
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
    minHeight: minimized ? 0 : `min(260px, ${space} / 2 - 12px)`,
    ...(!minimized && {
      height: placement?.height || start?.height,
      maxHeight: 'calc(100vh - 96px)',
    }),
  };
}
