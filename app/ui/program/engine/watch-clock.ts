import type { Shell } from '../../shell/shell.ts';
import { followClockBack, latestStart } from '../operations/follow-clock.ts';

const LOOK_MS = 250;
/** Less is no setting of the clock, but two readings of it. */
const LEAST_MS = 50;

/** Everything on Program counts from the wall clock, which a person or the network may set back during a service. */
export function watchClock(shell: Shell): () => void {
  // A second clock, which nobody sets. It stands still while the computer sleeps: that looks like a leap ahead, so nothing
  // follows one.
  const lead = (): number => Date.now() - performance.now();
  let before = lead();
  let ahead = 0;
  const timer = setInterval(() => {
    const now = lead();
    const by = before - now;
    before = now;
    if (by > LEAST_MS) shell.run(followClockBack, by, Math.min(by, ahead));
    else if (latestStart(shell.state) > Date.now() + LEAST_MS) shell.run(followClockBack, 0);
    if (Math.abs(by) > LEAST_MS) ahead = Math.max(0, ahead - by);
  }, LOOK_MS);
  return () => clearInterval(timer);
}
