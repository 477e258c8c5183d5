/*
 * Feeds `readableOn` a colour and a ground's luminance, matches the colour that comes back, and
 * measures its contrast anew.
 */
import { expect, test } from 'vitest';
import { contrast, luminanceOf, readableOn } from './contrast.ts';

test.each([
  ['purple on black becomes lighter, and stays purple', '#5b21b6', 0, /^#[78][0-9a-f]{3}[cd][0-9a-f]$/],
  ['black on black becomes grey', '#05070b', 0, /^#[78]/],
  ['gold on black is as it was stored', '#f6c85f', 0, /^#f6c85f$/],
  ['black on white too', '#05070b', 1, /^#05070b$/],
  ['on a ground that is too light for any colour it is white', '#8b5cf6', 0.4, /^#ffffff$/],
])('%s', (_, color, ground, expected) => {
  const read = readableOn(ground, color);
  expect(read).toMatch(expected);
  // White on 0.4 reaches only 1.05 / 0.45, about 2.3, so this row can't be held to 4.
  if (ground !== 0.4) expect(contrast(luminanceOf(read), ground)).toBeGreaterThanOrEqual(4);
});
