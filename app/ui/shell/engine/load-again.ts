import { asRecord } from '../../../shared/record.ts';
import { growingPause, until, wait } from '../../../shared/waiting.ts';

const LOOK_MS = 1000;
/** A slow computer must get to the end of its loading. */
const FIRST_PICTURE_MS = 20_000;

/** How long the page before this one waited to be loaded again. */
const pauseBefore = Number(asRecord(window.history.state).pause ?? 0);

/**
 * For a page that runs and has failed: a part of it was lost on its way, or something threw that nobody caught. It can't be
 * used any more, and at a projector or a receiver nobody presses Reload. One that doesn't run at all is the host's matter.
 */
export async function loadAgain(problem: unknown): Promise<never> {
  reportError(problem);
  const pause = growingPause(pauseBefore, performance.now());
  await wait(pause);
  // Without an answer, the browser would put its own error page on the screen, and that one doesn't try again.
  await until({ restMs: LOOK_MS }, isServed);
  window.history.replaceState({ pause }, '');
  window.location.reload();
  return new Promise(() => {});
}

/** For an output, whose picture must not stay away, whatever has taken it. */
export async function loadAgainWhenBlank(): Promise<void> {
  const hasPicture = () => document.querySelector('main') !== null;
  await until({ restMs: LOOK_MS, forMs: FIRST_PICTURE_MS }, hasPicture);
  await until({ restMs: LOOK_MS }, () => !hasPicture());
  await loadAgain(new Error('The output has no picture'));
}

const isServed = () =>
  fetch(window.location.href).then(
    ({ ok }) => ok,
    () => false,
  );
