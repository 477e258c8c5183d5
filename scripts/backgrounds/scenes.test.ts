/*
 * Paints each scene around both ends of its loop and compares the summed differences between
 * neighbouring frames.
 */
import { expect, test } from 'vitest';
import { seasonsPack, shippedScenes } from './scenes.mjs';
import { paintFrame } from './strokes.mjs';

const FRAME = 1 / 240;

function change(one: Uint16Array, other: Uint16Array): number {
  return one.reduce((sum, value, at) => sum + Math.abs(value - (other[at] ?? 0)), 0);
}

test.each([...shippedScenes, ...seasonsPack.scenes])('$name moves, and nobody sees where its loop ends', (scene) => {
  const strokes = scene.strokes();
  const first = paintFrame(strokes, 0);
  const step = change(first, paintFrame(strokes, FRAME));
  expect(step).toBeGreaterThan(0);
  // Turn 1 would equal turn 0, so this is the step across the seam. It may be up to a fifth larger
  // than the first.
  expect(change(paintFrame(strokes, 1 - FRAME), first)).toBeLessThan(step * 1.2);
});
