import { beforeAll } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { WorkspaceId } from '../../shell/model/workspace.ts';
import { playLevel } from './level.ts';
import { openPage } from './page.ts';
import { knownOnPage } from './page-known.ts';
import { pageRules } from './page-rules.ts';

beforeAll(async () => {
  await page.viewport(1600, 1000);
  // A page makes no sound before somebody has touched it.
  await userEvent.keyboard('x');
});

const from = (tab: WorkspaceId, ...actors: readonly string[]) => ({
  lines: [`a tab is opened › ${tab}`],
  ...(actors.length > 0 && { actors }),
});

playLevel(
  {
    open: openPage,
    rules: pageRules,
    length: 30,
    isVast: true,
    beginnings: [
      from('audio'),
      from('live', 'write', 'phone', 'key', 'press in live-playlist', 'press in live-text'),
      from('audio', 'snapshot', 'a guest comes', 'a guest goes on or off air', 'press in audio-mixer', 'cable'),
      { lines: [] },
      from('streaming'),
      from('library'),
    ],
  },
  { seeds: [1], steps: 120, known: knownOnPage, mended: [] },
);
