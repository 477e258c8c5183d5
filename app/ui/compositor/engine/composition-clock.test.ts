import { expect, onTestFinished, test, vi } from 'vitest';
import { setLightingActive } from '../../lighting/operations/runtime-status.ts';
import { withCompositor } from '../../program/operations/composition.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import { currentProjectData } from '../../shell/project-data.ts';
import { openTestShell } from '../../testing/shell.ts';
import { compositor } from '../index.ts';
import type { CompositorState } from '../model/compositor-state.ts';
import { playheadAt } from '../model/timeline.ts';
import { seekPlayhead, toggleLooping, togglePlayback } from '../operations/playhead.ts';
import { CompositionClock } from './composition-clock.ts';

function open(table: Partial<CompositorState> = {}) {
  const { shell, clock } = openTestShell((state) => withCompositor(state, table));
  const listeners = new Set<(now: number) => void>();
  const listen = (listener: (now: number) => void) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  const { playhead } = new CompositionClock(shell, { listen }, () => clock.now);
  const frames = (count: number, milliseconds = 20): void => {
    for (let frame = 0; frame < count; frame += 1) {
      clock.now += milliseconds;
      for (const listener of [...listeners]) listener(clock.now);
    }
  };
  /** As operations see it. */
  const time = () => playheadAt(shell.state.compositor, clock.now);
  return { shell, clock, playhead, frames, time, isListening: () => listeners.size > 0 };
}

test('a playing composition moves the playhead some thirty times a second, and leaves the store alone', () => {
  const { shell, playhead, frames, time } = open();
  const before = shell.state;
  let steps = 0;
  playhead.subscribe(() => {
    steps += 1;
  });
  frames(250, 4);
  expect(time()).toBe(1);
  expect(playhead.get()).toBeGreaterThan(0.96);
  expect(steps).toBe(28);
  expect(shell.state).toBe(before);
});

test('it goes on from where it is put, rests at a pause, and asks for no frames then', () => {
  const { shell, playhead, frames, time, isListening } = open({ time: 5 });
  frames(50);
  shell.run(seekPlayhead, 5);
  expect(playhead.get()).toBe(5);
  frames(25);
  shell.run(togglePlayback);
  frames(25);
  expect([time(), playhead.get(), isListening()]).toEqual([5.5, 5.5, false]);
});

test.each([
  ['a console that stood still for a minute', 60_000, 5.1],
  ['a wall clock that is set back', -3_600_000, 5],
])('%s doesn’t make it leap', (_, gap, expected) => {
  const { frames, time } = open({ time: 5 });
  frames(1, gap);
  expect(time()).toBe(expected);
});

test('at the end it stays, marked as playing, until it is to loop', () => {
  const { shell, playhead, frames, time, isListening } = open({ time: 39.9, looping: false });
  frames(20);
  expect([playhead.get(), shell.state.compositor.playing, isListening()]).toEqual([40, true, false]);
  shell.run(toggleLooping);
  expect(playhead.get()).toBe(40);
  frames(11);
  expect(time()).toBe(0.2);
});

test('it waits while the Compositor’s tab is put away', () => {
  const { shell, frames, time } = open();
  frames(50);
  shell.run((state) => changeWorkspace(state, { hiddenTabs: ['compositor'] }));
  frames(50);
  shell.run((state) => changeWorkspace(state, { hiddenTabs: [] }));
  frames(50);
  expect(time()).toBe(2);
});

test('it runs behind a tab that is put away while the lights are active', () => {
  const { shell, frames, time } = open();
  shell.run((state) => changeWorkspace(state, { hiddenTabs: ['compositor'] }));
  shell.run(setLightingActive, true);
  frames(50);
  expect(time()).toBe(1);
});

test('a project that is saved meanwhile holds the playhead where it has come to', () => {
  const { shell, clock, frames } = open();
  frames(150);
  vi.setSystemTime(clock.now);
  onTestFinished(() => void vi.useRealTimers());
  expect(currentProjectData(shell.state, compositor.project ?? []).compositionTime).toBe(3);
});
