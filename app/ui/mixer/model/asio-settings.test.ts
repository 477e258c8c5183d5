import { expect, test } from 'vitest';
import { allowedBuffers } from './asio-settings.ts';

test.each([
  [64, 2048, -1, [64, 128, 256, 512, 1024, 2048]],
  [256, 256, 0, [256]],
  [256, 512, 0, []],
  [8000, 9000, 96, [8000, 8096, 8192]],
  [64, 2048, -2, []],
])('a driver with buffers from %i to %i and granularity %i', (minimum, maximum, granularity, sizes) => {
  expect(allowedBuffers({ minimum, maximum, granularity, preferred: minimum })).toEqual(sizes);
});
