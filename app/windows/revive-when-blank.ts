import { setTimeout as wait } from 'node:timers/promises';
import type { PlatformWindow } from '../platform/platform.ts';

const FIRST_PATIENCE_MS = 5000;
const LONGEST_PATIENCE_MS = 20_000;
const ANSWER_MS = 2000;

/** An output's page draws this, also while Program is black. */
const HAS_PICTURE = 'document.querySelector("main") !== null';

/**
 * Nobody can press Reload on a projector. An output whose page didn't arrive, lost a script on the way or has lost its
 * picture is loaded again, each time with more patience: a slow computer must get to the end of its loading.
 */
export async function reviveWhenBlank(window: PlatformWindow, address: string): Promise<void> {
  let patience = FIRST_PATIENCE_MS;
  let hasPicture = false;
  for (;;) {
    await wait(patience, undefined, { ref: false });
    // For a page that is too busy to answer, its last word holds: a picture that stutters is better than none.
    const answer: Promise<boolean> = window.evaluate<boolean>(HAS_PICTURE).catch(() => hasPicture);
    hasPicture = await Promise.race([answer, wait(ANSWER_MS, hasPicture, { ref: false })]);
    if (window.isDestroyed) return;
    patience = hasPicture ? FIRST_PATIENCE_MS : Math.min(LONGEST_PATIENCE_MS, patience * 2);
    if (hasPicture) continue;
    console.error('An output stayed blank and is loaded again.');
    window.load(address).catch(console.error);
  }
}
