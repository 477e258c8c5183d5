import { afterEach, expect, test, vi } from 'vitest';
import { BlockQueue } from './block-queue.ts';

afterEach(() => void vi.useRealTimers());

const RATE = 48_000;

test.each([
  ['a disk that hangs', 85, false],
  ['a page that has a moment every two seconds', 2000, true],
  ['a page that stood still', 20_000, true],
])('%s fills the queue, and is named', (_, restMs, isPageBusy) => {
  vi.useFakeTimers();
  const queue = new BlockQueue(RATE, () => new Promise(() => {}));
  const block = { frames: 4096, sequence: 0, buffers: [] };
  queue.begin();
  for (let heard = 0, hasRoom = true; hasRoom; ) {
    vi.advanceTimersByTime(restMs);
    const due = Math.floor((performance.now() * RATE) / 1000 / block.frames);
    for (; heard < due && hasRoom; heard += 1) hasRoom = queue.add(block);
  }
  expect(queue.isPageBusy).toBe(isPageBusy);
});
