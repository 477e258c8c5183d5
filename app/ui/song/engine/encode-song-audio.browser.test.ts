import { expect, test } from 'vitest';
import { decodeSongAudio, encodeSongAudio } from './encode-song-audio.ts';

const asset = { id: 'voice', name: 'Voice', rate: 48_000, channels: [new Float32Array(1)] };

test('every sample comes back, also of a long stretch out of a larger recording', () => {
  const samples = Float32Array.from({ length: 10_000 }, (_, index) => Math.sin(index)).subarray(7);
  expect(decodeSongAudio(encodeSongAudio({ ...asset, channels: [samples] })).channels).toEqual([samples]);
  expect(encodeSongAudio({ ...asset, channels: [Float32Array.of(1)] }).channels).toEqual([btoa('\0\0\x80\x3f')]);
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

test.each([
  [['AAAAAA==', 'AAAAAA==', 'AAAAAA=='], 'Invalid song audio package'],
  [['AA*AAA=='], 'Invalid song audio package'],
  [[btoa('0123456789')], 'Invalid song PCM'],
  [[btoa('\0\0\xc0\x7f')], 'Unsupported song audio asset'],
])('the channels %j of a package are refused', (channels, sentence) => {
  expect(() => decodeSongAudio({ ...asset, channels })).toThrow(sentence);
});
