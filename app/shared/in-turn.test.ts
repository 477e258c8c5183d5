/*
 * Queues three works at once on one runner and reads their order from a shared list.
 */
import { expect, test } from 'vitest';
import { inTurn } from './in-turn.ts';

test('works run in their order, also behind one that fails', async () => {
  const run = inTurn();
  const order: string[] = [];
  // The 20 ms make the order telling: without waiting, the other two would be pushed before
  // `slow`.
  const slow = run(() => new Promise((resolve) => setTimeout(resolve, 20)).then(() => order.push('slow')));
  const failed = run(() => {
    order.push('failed');
    throw new Error('no disk');
  });
  const last = run(() => order.push('last'));
  await expect(failed).rejects.toThrow('no disk');
  await Promise.all([slow, last]);
  expect(order).toEqual(['slow', 'failed', 'last']);
});
