import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { WorkspaceId } from '../../shell/model/workspace.ts';
import { actionsAmongOthers, openChoir } from './fifty-actions.ts';
import { playLevel } from './level.ts';
import { randomFrom } from './operator.ts';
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

/** Each sequence broke a rule once. */
const mended = [
  // The strip came back as it was saved: silent, since the guest wasn't there.
  ['snapshot › save', 'a guest comes › Ann', 'a guest goes on or off air › Ann', 'snapshot › recall 1'],
  // The field had no caret for as long as the recall took, and the space after that was a command.
  ['snapshot › save', 'press in the frame › Manage Moment #', 'write › what is open: Rename › snapshot › recall 1'],
  // The second click pressed TAKE, which the first one had brought there.
  ['press in the frame › Next live lyric lines', 'a tab is opened › compositor', 'double click › the frame: Send'],
];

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
  { seeds: [1], steps: 120, known: knownOnPage, mended },
);

test.each([58, 1, 2])(
  'fifty actions that mean others leave everybody else as loud in every mix: %i',
  async (seed) => {
    const house = await openPage();
    onTestFinished(async () => void (await house.close()));
    await house.show('audio');
    const listen = await openChoir(house);
    const before = await listen.steady();

    const random = randomFrom(seed);
    const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T;
    const done: string[] = [];
    for (let count = 0; count < 50; count += 1) {
      const action = pick(actionsAmongOthers(house));
      done.push(action.name);
      await action.prepare(pick)();
      await house.settle?.();
      await expect.poll(() => listen.changes(before), { message: done.join(', ') }).toEqual([]);
    }
    expect(new Set(done).size).toBeGreaterThan(8);
  },
  600_000,
);
