/*
 * Checks that values overtaken during a send are dropped, each knob's newest still goes out, and
 * an idle turner sends at once.
 */
import { expect, test } from 'vitest';
import { knobTurner } from './knob-turner.ts';

test('a pull that outruns the plug-in skips values, but never the last of any knob', async () => {
  const sent: string[] = [];
  const turn = knobTurner(async (knob, value) => {
    sent.push(`${knob}: ${value}`);
    await Promise.resolve();
  });
  for (const value of [1, 2, 3]) turn(7, value);
  turn(8, 1);
  await expect.poll(() => sent).toEqual(['7: 1', '7: 3', '8: 1']);
  turn(7, 4);
  expect(sent.at(-1)).toBe('7: 4');
});
