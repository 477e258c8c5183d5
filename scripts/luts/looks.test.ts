/*
 * Runs each look over 33 greys from 0 to 1, judged by the green channel alone, and over one skin
 * tone.
 */
import { expect, test } from 'vitest';
import { applyLook, shippedLooks } from './looks.mjs';

test.each(shippedLooks)('$names.0 keeps black dark, white bright, and a ramp rising', (look) => {
  const lights = Array.from({ length: 33 }, (_, step) => applyLook(look, [step / 32, step / 32, step / 32])[1]);
  expect(lights[0]).toBeLessThan(0.07);
  expect(lights[32]).toBeGreaterThan(0.9);
  // Step 0 has no predecessor and is compared with -1.
  expect(lights.every((light, step) => light > (lights[step - 1] ?? -1))).toBe(true);
  // A face stays redder than it is blue.
  const [red, , blue] = applyLook(look, [0.8, 0.6, 0.5]);
  expect(red).toBeGreaterThanOrEqual(blue);
});
