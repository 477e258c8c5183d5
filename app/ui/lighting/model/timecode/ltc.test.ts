import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { formatTimecode } from './frame.ts';
import { demodulateLtcPcm } from './ltc-decoder.ts';
import { analyzeLtcWav } from './ltc-wav.ts';

const recording = (rate: string) => readFileSync(new URL(`../../testing/ltc/${rate}.wav`, import.meta.url));
const labelsOf = (file: Uint8Array, code: number) => analyzeLtcWav(file, code).frames.map(formatTimecode);

// The first word is lost: the recording begins in its first cell, before any transition.
test.each([
  ['24', 0, '13:28:59:21', '13:29:00:00'],
  ['25', 1, '13:28:59:22', '13:29:00:00'],
  ['29.97', 2, '13:28:59;27', '13:29:00;02'],
  ['30', 3, '13:28:59:27', '13:29:00:00'],
])('another encoder’s labels at %s fps', (rate, code, first, nextMinute) => {
  const labels = labelsOf(recording(rate), code);
  expect([labels[0], labels[3]]).toEqual([first, nextMinute]);
  expect(labels).toHaveLength(7);
});

const header = recording('25').subarray(0, 44);
const sound = [...recording('25').subarray(44)].map((byte) => (byte - 128) / 128);

/** In stereo, with the right channel silent. */
function wav(samples: readonly number[], code: number, bits: number): Buffer {
  const width = bits / 8;
  const file = Buffer.concat([header, Buffer.alloc(samples.length * 2 * width)]);
  file.writeUInt32LE(file.length - 8, 4);
  file.writeUInt16LE(code, 20);
  file.writeUInt16LE(2, 22);
  file.writeUInt32LE(8000 * 2 * width, 28);
  file.writeUInt16LE(2 * width, 32);
  file.writeUInt16LE(bits, 34);
  file.writeUInt32LE(file.length - 44, 40);
  samples.forEach((sample, index) => {
    const at = 44 + index * 2 * width;
    if (code === 3) file.writeFloatLE(sample, at);
    else file.writeIntLE(sample * 2 ** (bits - 1), at, width);
  });
  return file;
}

test.each([
  [1, 16],
  [1, 24],
  [1, 32],
  [3, 32],
])('format %i with %i bits is read, as the mean of its channels', (code, bits) => {
  const [mono, stereo] = [analyzeLtcWav(recording('25'), 1), analyzeLtcWav(wav(sound, code, bits), 1)];
  expect(stereo).toEqual({ ...mono, peak: mono.peak / 2, channels: 2, bitsPerSample: bits });
});

test('a recorder whose clock is a thousandth off loses no label', () => {
  const long = Array.from(
    { length: 12 * sound.length },
    (_, index) => sound[Math.floor(index / 6.006) % sound.length] ?? 0,
  );
  const { frames } = demodulateLtcPcm(Float32Array.from(long), 48_000, 1);
  expect(frames.slice(0, 7).map(formatTimecode)).toEqual(labelsOf(recording('25'), 1));
});

test('a tape that runs backwards counts down', () => {
  const { frames } = analyzeLtcWav(wav(sound.toReversed(), 1, 16), 1);
  expect(frames.map(formatTimecode).slice(0, 3)).toEqual(['13:29:00:02', '13:29:00:01', '13:29:00:00']);
  expect(frames[0]?.direction).toBe('reverse');
});

test.each([
  [recording('29.97'), 'No valid LTC frames found in PCM data'],
  [recording('30').subarray(0, -2), 'Invalid RIFF/WAVE container'],
  [wav(sound, 1, 16).fill(0xff, 40, 42), 'Truncated WAV chunk'],
  [wav(sound, 0xfffe, 24), 'Unsupported WAV encoding'],
  [wav([], 1, 16), 'Invalid or excessive LTC WAV duration'],
  [wav([0, 0, 0], 1, 16), 'LTC PCM signal level is too low'],
  [wav([1, Number.NaN, -1], 3, 32), 'Invalid or excessive LTC PCM data'],
])('refusal %#', (file, sentence) => expect(() => analyzeLtcWav(file, 3)).toThrow(sentence));
