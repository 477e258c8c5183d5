import { setTimeout as wait } from 'node:timers/promises';
import type { PlatformWindow } from '../platform/platform.ts';

const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 15_000;

/**
 * A page whose process has ended is loaded again at once, and ever more slowly when it keeps ending. The console then
 * opens where the account left off, an output with what is on Program.
 */
export function reviveOnCrash(window: PlatformWindow): void {
  let pause = 0;
  let revivedAt = 0;
  async function revive(): Promise<void> {
    const hasLasted = Date.now() - revivedAt > LONGEST_PAUSE_MS;
    pause = hasLasted ? 0 : Math.min(LONGEST_PAUSE_MS, pause * 2 || FIRST_PAUSE_MS);
    console.error('The page of a window ended unexpectedly and is loaded again.');
    await wait(pause);
    revivedAt = Date.now();
    if (window.isDestroyed || !window.isPageGone) return;
    await window.load(window.url).catch((error) => {
      console.error(error);
      // Of a process that ends before its page has arrived, the browser tells nothing.
      if (window.isPageGone) void revive();
    });
  }
  window.on('page-gone', revive);
  // It ended while there was no host, and this one has yet to open its doors.
  if (window.isPageGone) setTimeout(revive, FIRST_PAUSE_MS);
}
