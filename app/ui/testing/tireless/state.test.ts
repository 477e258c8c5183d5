import { vi } from 'vitest';
import { playLevel } from './level.ts';
import { StateHouse } from './state-house.ts';
import { stateRules } from './state-rules.ts';

// Pictures need a page. Nothing here draws one.
vi.mock('../../program/stage/stage.tsx', () => ({ Stage: () => null }));

playLevel(
  { open: () => new StateHouse(), rules: stateRules, length: 60 },
  { seeds: [1, 2, 3, 4], steps: 60, mended: [] },
);
