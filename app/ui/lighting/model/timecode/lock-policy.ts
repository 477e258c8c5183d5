import type { TimecodeLockState } from '../../../../shared/lighting/timecode.ts';
import type { TimecodeFrame } from './frame.ts';

const ACQUIRE_FRAMES = 3;
const HOLD_MS = 400;
const LOSS_MS = 1200;

/** Whether a running clock could have got from the one to the other. */
function continues(previous: TimecodeFrame, frame: TimecodeFrame): boolean {
  const oneFrame = 1 / frame.rate.exact;
  const elapsed = frame.receivedAt - previous.receivedAt;
  const moved = (frame.position - previous.position) * (frame.direction === 'reverse' ? -1 : 1);
  return (
    !frame.discontinuity &&
    frame.direction !== 'locate' &&
    frame.direction === previous.direction &&
    frame.rate.code === previous.rate.code &&
    elapsed >= 0 &&
    elapsed <= LOSS_MS &&
    moved >= -oneFrame &&
    moved <= Math.max(0.25, (elapsed / 1000) * 4 + 2 * oneFrame)
  );
}

/** Trusts timecode after three frames that follow one another, and for a moment after the last. */
export class TimecodeLockPolicy {
  #previous: TimecodeFrame | undefined;
  #consecutive = 0;

  observe(frame: TimecodeFrame): TimecodeLockState {
    this.#consecutive = this.#previous && continues(this.#previous, frame) ? this.#consecutive + 1 : 1;
    this.#previous = frame;
    return this.status(frame.receivedAt);
  }

  status(now: number): TimecodeLockState {
    if (!this.#previous) return 'idle';
    const elapsed = now - this.#previous.receivedAt;
    if (!(elapsed >= 0 && elapsed <= LOSS_MS)) return 'lost';
    if (this.#consecutive < ACQUIRE_FRAMES) return 'acquiring';
    return elapsed <= HOLD_MS ? 'locked' : 'held';
  }
}
