/*
 * Runs a start that fails and an undoing that fails too, with `Endings` in between, and follows
 * where each error goes.
 */
import { expect, test, vi } from 'vitest';
import { Endings, orUndo } from './endings.ts';

test('what ends badly keeps nothing else open, and hides no reason', async () => {
  const [told, ended] = [vi.spyOn(console, 'error').mockImplementation(() => {}), vi.fn()];
  const endings = new Endings();
  endings.add(() => ended('first opened'));
  endings.add(() => {
    throw new Error('stuck');
  });
  endings.add(() => ended('last opened'));
  const start = () => Promise.reject(new Error('no device'));
  const undo = async () => {
    endings.end();
    throw new Error('stuck too');
  };
  await expect(orUndo(start, undo)).rejects.toThrow('no device');
  expect(ended.mock.calls).toEqual([['last opened'], ['first opened']]);
  // Once for `stuck`, which `end` catches, and once for `stuck too`, which `orUndo` catches; `no
  // device` is thrown on, not logged.
  expect(told).toHaveBeenCalledTimes(2);
  told.mockRestore();
});
