import { setTimeout as wait } from 'node:timers/promises';
import type { PlatformWindow } from '../platform/platform.ts';
import { growingPause } from '../shared/waiting.ts';

/** For a new host to open its doors. */
const OPENING_MS = 500;

/**
 * A page whose process has ended is loaded again at once, and ever more slowly when it keeps ending. The console then
 * opens where the account left off, an output with what is on Program. A new page doesn't hear the keys that its window
 * gets, unless it is told to.
 */
export function reviveOnCrash(window: PlatformWindow): void {
  let pause = 0;
  let revivedAt = 0;
  let hasKeys = false;
  window.on('focus', () => {
    hasKeys = true;
  });
  window.on('blur', () => {
    hasKeys = false;
  });
  async function revive(): Promise<void> {
    pause = growingPause(pause, Date.now() - revivedAt);
    console.error('The page of a window ended unexpectedly and is loaded again.');
    await wait(pause);
    revivedAt = Date.now();
    if (window.isDestroyed || !window.isPageGone) return;
    await window.load(window.url).catch((error) => {
      console.error(error);
      // Of a process that ends before its page has arrived, the browser tells nothing.
      if (window.isPageGone) void revive();
    });
    if (hasKeys) await window.focus().catch(() => {});
  }
  window.on('page-gone', revive);
  // It ended while there was no host, and this one has yet to open its doors.
  if (window.isPageGone) setTimeout(revive, OPENING_MS);
}
