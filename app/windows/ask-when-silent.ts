import type { PlatformWindow } from '../platform/platform.ts';
import { wait, within } from '../shared/waiting.ts';
import type { ConsolePage } from './console-page.ts';
import type { MessageBoxes } from './message-boxes.ts';

const LOOK_MS = 5000;
/** A busy computer answers late. */
const PATIENCE_MS = 30_000;
/** For a page that may have come back, or anew, in the meantime. */
const LAST_LOOK_MS = 5000;

/**
 * A page that hangs takes no click, and its window can't be closed. Browsers offer to end such a page, but not while a
 * program drives them: so the host does. What the audience sees has processes of its own, and stays.
 */
export async function askWhenSilent(page: Pick<ConsolePage, 'window'>, boxes: Pick<MessageBoxes, 'showBeside'>) {
  for (;;) {
    await wait(LOOK_MS);
    const { window } = page;
    if ((await answers(window, PATIENCE_MS)) || (await answers(window, LAST_LOOK_MS))) continue;
    const answer = await boxes.showBeside({
      kind: 'warning',
      message: 'The console doesn’t answer',
      detail:
        'What the audience sees stays. The computer may only be busy: wait, or load the console again. That takes a few seconds, interrupts the sound of the mixer, and ends a stream or a recording.',
      buttons: ['Wait', 'Load again'],
      preferred: 'Wait',
      cancel: 'Wait',
    });
    if (answer === 'Load again' && !(await answers(window, LAST_LOOK_MS))) window.endPage();
  }
}

/** One that has ended is loaded again by others, and one that the browser holds waits for its question. */
async function answers(window: PlatformWindow, patience: number): Promise<boolean> {
  const answer = window.evaluate('true').then(
    () => true,
    () => true,
  );
  return (await within(patience, answer)) ?? (window.isPageGone || window.isDestroyed || window.isAsking);
}
