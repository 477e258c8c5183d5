import { expect, test } from 'vitest';
import { appendPeak, extremesOf, LONGEST_BLOCK, MOST_PEAKS, type TakePeak } from './take-peaks.ts';

function peaksOf(blocks: number, loudAt = -1): TakePeak[] {
  const peaks: TakePeak[] = [];
  for (let at = 0; at < blocks; at++) {
    appendPeak(peaks, { start: at * LONGEST_BLOCK, end: (at + 1) * LONGEST_BLOCK, min: 0, max: Number(at === loudAt) });
  }
  return peaks;
}

test('the block after the 2048th halves the list', () => {
  expect(peaksOf(MOST_PEAKS)).toHaveLength(2048);
  expect(peaksOf(MOST_PEAKS + 1)).toHaveLength(1025);
});

test('ninety minutes are drawn as finely at their start as at their end, and lose no peak', () => {
  const peaks = peaksOf(63_281, 60_001);
  expect(new Set(peaks.slice(0, -1).map(({ start, end }) => end - start))).toEqual(new Set([32 * LONGEST_BLOCK]));
  expect(peaks.filter(({ max }) => max > 0)).toMatchObject([{ start: 60_000 * LONGEST_BLOCK }]);
  expect(peaks.at(-1)?.end).toBe(63_281 * LONGEST_BLOCK);
});

test.each([
  [[0.25, 0.5], { min: 0, max: 0.5 }],
  [[0, Number.NaN], undefined],
  [[Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY], undefined],
])('the extremes of %j', (samples, extremes) => expect(extremesOf(Float32Array.from(samples))).toEqual(extremes));
