import { expect, test } from 'vitest';
import { encodeSongAudio } from './encode-song-audio.ts';

const asset = { id: 'voice', name: 'Voice', rate: 48_000, channels: [new Float32Array(1)] };

test('every sample comes back, also of a long stretch out of a larger recording', () => {
  const samples = Float32Array.from({ length: 10_000 }, (_, index) => Math.sin(index)).subarray(7);
  const [text = ''] = encodeSongAudio({ ...asset, channels: [samples] }).channels;
  const bytes = Buffer.from(text, 'base64');
  expect(Float32Array.from({ length: bytes.length / 4 }, (_, index) => bytes.readFloatLE(index * 4))).toEqual(samples);
});

test.each([
  ['no sound', { channels: [new Float32Array(0)] }],
  ['three channels', { channels: [1, 1, 1].map((length) => new Float32Array(length)) }],
  ['sides of unequal length', { channels: [1, 2].map((length) => new Float32Array(length)) }],
  ['a sample that is no number', { channels: [Float32Array.of(Number.NaN)] }],
  ['a rate below 8000', { rate: 7999 }],
  ['a path for an id', { id: '../voice' }],
])('%s is refused', (_, fault) => {
  expect(() => encodeSongAudio({ ...asset, ...fault })).toThrow('Unsupported song audio asset');
});
