import { vi } from 'vitest';
import { broadcastLevel } from './broadcast.ts';
import { playLevel } from './level.ts';

// Pictures need a page. Nothing here draws one.
vi.mock('../../program/stage/stage.tsx', () => ({ Stage: () => null }));

/** Each sequence broke a rule once. */
const mended = [['Record takes', 'mixer › deleteSelectedChannels › channels › 4 › channels › 10']];

playLevel(broadcastLevel, { seeds: [1, 2], steps: 300, mended });
