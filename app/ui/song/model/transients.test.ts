import { expect, test } from 'vitest';
import { clipOf, countingIds } from '../testing/songs.ts';
import { fullyTo } from './quantize.ts';
import { detectTransients, sliceAudioClip } from './transients.ts';

test.each([
  ['silence', [], []],
  ['a click', [1], [0.995]],
  ['a click at the very start', [0.005], []],
  ['two within the least gap', [1, 1.05], [0.995]],
  ['two beyond it', [1, 1.5], [0.995, 1.495]],
])('the markers of %s', (_, clicks, markers) => {
  const samples = new Float32Array(96_000);
  for (const seconds of clicks) samples[Math.round(seconds * 48_000)] = 1;
  expect(detectTransients([samples], 48_000, 0, 2)).toEqual(markers);
});

test('slices move to the grid without being stretched, and a long name leaves room for their numbers', () => {
  const clip = clipOf({ asset: 'drums', offset: 1, name: 'x'.repeat(120) });
  const slices = sliceAudioClip(clip, [0.5625, 0.9375, 9], 120, fullyTo(1), countingIds());
  expect(slices).toMatchObject([
    { start: 0, length: 1, offset: 1 },
    { start: 1, length: 0.75, offset: 1.5625 },
    { start: 2, length: 2.125, offset: 1.9375, name: `${'x'.repeat(116)} · 3` },
  ]);
});
