import { expect, test } from 'vitest';
import { splitLoopPasses } from './loop-passes.ts';
import {
  newProjectRecording,
  newProjectSettings,
  validateMultitrackSettings,
  validateRecordingProject,
} from './sections.ts';
import { timelineScale, waveformPath } from './timeline.ts';

test.each([
  [
    'whole loops and a rest',
    500_000,
    0,
    { start: 0, end: 8 },
    [
      [0, 192_000, 0],
      [192_000, 192_000, 0],
      [384_000, 116_000, 0],
    ],
  ],
  [
    'a start inside the loop',
    144_000,
    6,
    { start: 4, end: 8 },
    [
      [0, 48_000, 6],
      [48_000, 96_000, 4],
    ],
  ],
  ['no loop', 10, 3, undefined, [[0, 10, 3]]],
  ['no frames', 0, 0, undefined, []],
])('passes of %s', (_, total, startBeat, loop, expected) => {
  const passes = splitLoopPasses(total, 48_000, 120, startBeat, loop);
  expect(passes.map(({ start, frames, beat }) => [start, frames, beat])).toEqual(expected);
});

test.each([
  [0, 0.0001, 'Loop is shorter than one audio sample'],
  [8, 8, 'Invalid loop range'],
  [-1, 8, 'Invalid recording range'],
])('no passes from beat %d of a loop to %d', (startBeat, end, refusal) =>
  expect(() => splitLoopPasses(1000, 22_050, 300, startBeat, { start: 0, end })).toThrow(refusal),
);

test.each([
  [4, 40, 1200, 5],
  [95, 120, 12_000, 1],
  [995, 120, 120_000, 2],
])('a timeline of %i s at zoom %i', (reach, zoom, width, step) =>
  expect(timelineScale(reach, zoom)).toMatchObject({ width, step }),
);

test('a waveform holds only what is seen of its own pass', () => {
  const peaks = [0, 100, 200, 300].map((start) => ({ start, end: start + 100, min: -0.5, max: start / 100 }));
  expect(waveformPath(peaks, { start: 150, frames: 100 }, 1, { start: 60, end: 500 })).toBe(
    'M0.0 2.0H40.0L40.0 38.0H0.0Z',
  );
});

const selection = {
  loop: true,
  loopStart: 0,
  loopEnd: 8,
  tempo: 120,
  removed: [],
  edits: {},
  range: { start: 0, end: 0 },
  playbackLoop: false,
};

test.each([
  [{ zoom: 4 }, 'Invalid saved recording session'],
  [{ loop: true }, 'Invalid saved take selection'],
  [{ ...selection, loopEnd: 0 }, 'Invalid saved take selection'],
  [{ ...selection, edits: { vox: { take: 0.5 } } }, 'Invalid saved take selection'],
])('saved take %# is refused', (fault, refusal) =>
  expect(() => validateRecordingProject({ ...newProjectRecording(), ...fault })).toThrow(refusal),
);

test.each([{ selected: ['a b'] }, { selected: Array(129).fill('a') }, { tap: 'pre-effects' }])(
  'saved settings %# are refused',
  (fault) =>
    expect(() => validateMultitrackSettings({ ...newProjectSettings(), ...fault })).toThrow(
      'Invalid recorder settings',
    ),
);
