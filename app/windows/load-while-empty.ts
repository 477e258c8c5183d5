import type { PlatformWindow } from '../platform/platform.ts';
import { wait, within } from '../shared/waiting.ts';

/** A slow computer must get to the end of its loading. */
const FIRST_LOOK_MS = 30_000;
/** One that somebody loads anew just then is empty for a moment. It must not lose its address. */
const SECOND_LOOK_MS = 10_000;
/** One that hangs isn't empty: the operator is asked about it. */
const ANSWER_MS = 5000;

/**
 * Now and then a console stays empty that starts while the computer's network changes, and nothing tells what was lost.
 * Its window has no button to load it again.
 */
export async function loadWhileEmpty(window: PlatformWindow, url: string): Promise<void> {
  const isEmpty = () =>
    within(
      ANSWER_MS,
      window.evaluate<boolean>(`document.querySelector('#root > *') === null`).catch(() => true),
    );
  for (let rest = FIRST_LOOK_MS; ; rest *= 2) {
    await wait(rest);
    if (!(await isEmpty())) return;
    await wait(SECOND_LOOK_MS);
    if (!(await isEmpty()) || window.isDestroyed) return;
    console.error('The console was still empty, and is loaded again.');
    void window.load(url).catch(console.error);
  }
}
