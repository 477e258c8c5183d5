import { type StartPlace, WORKSPACE_HEIGHT } from '../../shell/views/panel-style.ts';

/** A low window divides what is left between the two rows. */
const lowerStart = `max(${WORKSPACE_HEIGHT} - 304px, ${WORKSPACE_HEIGHT} / 2 + 4px)`;
const upper = { top: 'calc(anchor(--workspace top) + 10px)', height: `calc(${lowerStart} - 20px)` };
const lower = {
  top: `calc(anchor(--workspace top) + ${lowerStart})`,
  height: `min(268px, ${WORKSPACE_HEIGHT} / 2 - 12px)`,
};
const first = { left: '24px', width: 'min(760px, 100vw - 512px)' };
const second = { left: 'min(808px, 100vw - 480px)', width: '440px' };

/** The upper row has a fifth panel now and then; its workspace says so, and how wide they are then. */
const [besideTools, toolsWidth] = ['(var(--fifth-panel, 8px) - 8px)', 'var(--second-panel, 440px)'];
const toolsLeft = `min(808px, 100vw - 40px - ${besideTools} - ${toolsWidth})`;
const fifth = { ...upper, left: 'calc(100vw - 24px - var(--fifth-panel))', width: 'var(--fifth-panel)' };

/** Where the Compositor's panels float until they are dragged. */
export const startPlaces = {
  preview: { ...upper, left: '24px', width: `min(760px, ${toolsLeft} - 32px)` },
  tools: { ...upper, left: toolsLeft, width: toolsWidth },
  selected: { ...second, ...lower },
  timeline: { ...first, ...lower },
  quickEdit: {
    ...fifth,
    top: `calc(${upper.top} + var(--below-uploads, 0px))`,
    height: `calc(${upper.height} - var(--below-uploads, 0px))`,
  },
  uploads: fifth,
} satisfies Readonly<Record<string, StartPlace>>;
