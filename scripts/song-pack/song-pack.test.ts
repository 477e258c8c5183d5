/*
 * Builds the whole pack in memory and measures the finished WAV bytes, not the samples they came
 * from. Pitch is estimated from how fast a signal changes compared with its energy. The loops are
 * checked for length and for a jump at the seam.
 */
import { expect, test } from 'vitest';
import { studioStarterPack } from '../../app/shared/starter-pack.ts';
import { RATE } from './drums.mjs';
import { makeSongPack } from './install.mjs';

const pack = makeSongPack();

/**
 * Skips the 44-byte header and reads two bytes a sample. An unknown name yields no samples.
 */
function samplesOf(name: string): readonly number[] {
  const file = pack.get(name) ?? Buffer.alloc(44);
  return Array.from({ length: (file.length - 44) / 2 }, (_, at) => file.readInt16LE(44 + 2 * at) / 32_768);
}

const energyOf = (samples: readonly number[]) => samples.reduce((sum, sample) => sum + sample ** 2, 0);
/**
 * For a sine of f Hz, the energy of these steps over its own is about 4 sin²(πf / RATE), which
 * `brightnessOf` solves for f.
 */
const stepsOf = (samples: readonly number[]) => samples.slice(1).map((sample, at) => sample - (samples[at] ?? 0));

/** The pitch of the sine that changes as fast. */
const brightnessOf = (samples: readonly number[]) =>
  (RATE / Math.PI) * Math.asin(Math.sqrt(energyOf(stepsOf(samples)) / energyOf(samples)) / 2);

test('every sound that the studio offers is made, with the same bytes each time and room below full scale', () => {
  const again = makeSongPack();
  expect([...pack.keys()]).toEqual(studioStarterPack);
  for (const [name, file] of pack) {
    expect(again.get(name)?.equals(file), name).toBe(true);
    const peak = 20 * Math.log10(samplesOf(name).reduce((most, sample) => Math.max(most, Math.abs(sample)), 0));
    expect(peak, name).toBeGreaterThan(-12);
    expect(peak, name).toBeLessThan(-1);
  }
});

test.each([
  ['kick', 40, 400],
  ['snare', 1500, 7000],
  ['hat', 9000, 20_000],
])('the %s lies between %i and %i Hz', (name, least, most) => {
  expect(brightnessOf(samplesOf(name))).toBeGreaterThan(least);
  expect(brightnessOf(samplesOf(name))).toBeLessThan(most);
});

// Two bars are eight beats, so 140 beats a minute give 480 / 140 = 24 / 7 seconds.
test.each([
  ['worship-groove-80', 6],
  ['pop-groove-100', 4.8],
  ['dance-groove-120', 4],
  ['half-time-140', 24 / 7],
])('%s is two bars, and its end runs into its beginning', (name, seconds) => {
  const samples = samplesOf(name);
  expect(samples).toHaveLength(Math.round(seconds * RATE));
  // The jump at the seam may be no larger than the largest among the last 500 samples, or one
  // 16-bit step where those are silent.
  const usual = Math.max(...stepsOf(samples.slice(-500)).map(Math.abs), 1 / 32_768);
  expect(Math.abs((samples[0] ?? 0) - (samples.at(-1) ?? 0))).toBeLessThanOrEqual(usual);
});
