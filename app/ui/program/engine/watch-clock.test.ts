import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import { programCue } from '../model/derived.ts';
import { starterCompositeLayers } from '../model/starter.ts';
import { defaultTimer } from '../model/timer.ts';
import { watchClock } from './watch-clock.ts';

test.each([
  ['is set back by an hour: a title and a countdown go on where they stand', 3_600_000, 60_000, 0],
  ['is set ahead by an hour and back: they go on where they stand', 3_600_000, 60_000, 3_600_000],
  ['was set back while the program was closed: they begin now', 0, 0, 0],
])('the clock %s', (_, by, runsFor, ahead) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const startedAt = Date.now() + (by === 0 ? 3_600_000 : -runsFor);
  const { shell, clock } = openTestShell((state) => {
    const layers = [{ ...starterCompositeLayers[2], timer: { ...defaultTimer(), startedAt } }];
    const transport = { playing: true, position: 0, startedAt };
    const composition = { name: 'Opener', layers, duration: 30, loop: false, transport };
    return { ...state, program: { ...state.program, liveCue: { ...state.program.liveCue, composition } } };
  });
  onTestFinished(watchClock(shell));
  for (const leap of [ahead, -by]) {
    vi.setSystemTime(Date.now() + leap);
    clock.now = Date.now() + 250;
    vi.advanceTimersByTime(250);
  }
  const { transport, layers } = programCue(shell.state).composition ?? {};
  const runs = [transport, layers?.[0]?.timer].map((one) => clock.now - (one?.startedAt ?? 0));
  expect(runs.map((one) => Math.floor(one / 1000) * 1000)).toEqual([runsFor, runsFor]);
});
