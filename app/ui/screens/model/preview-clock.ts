/*
 * Holds the countdown's time as plain values: each action returns a clock, and the label is worked
 * out from its `elapsed`. While running, `elapsed` is only as fresh as the last tick or pause.
 */
import { isWholeWithin } from '../../../shared/check.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { LONGEST_COUNTDOWN } from './venue.ts';

/** Drives the countdown in the preview of a stage screen, and no output. Milliseconds of the monotonic clock. */
export type PreviewClock = { readonly start: number | null; readonly elapsed: number };

export type ClockAction = 'start' | 'tick' | 'pause' | 'reset';

export const stoppedClock: PreviewClock = { start: null, elapsed: 0 };

const isTime = (time: number): boolean => Number.isFinite(time) && time >= 0;

export function advancePreviewClock(clock: PreviewClock, action: ClockAction, now: number): PreviewClock {
  const { start, elapsed } = clock;
  // Checked before any action, so even a reset is refused when `now` is invalid.
  if (!isTime(elapsed) || !isTime(now) || !Number.isFinite(now - (start ?? 0))) {
    throw new Refusal('Invalid preview clock');
  }
  if (action === 'reset') return stoppedClock;
  // Starting is backdated by what has already run: 60,000 elapsed, started at 100,000, gives a
  // start of 40,000.
  if (start === null) return action === 'start' ? { start: now - elapsed, elapsed } : clock;
  if (action === 'start') return clock;
  // `elapsed` never falls, even if `now` is earlier than at the last tick.
  return { start: action === 'pause' ? null : start, elapsed: Math.max(elapsed, now - start) };
}

export function countdownLabel(
  totalSeconds: number,
  elapsedMs: number,
): { readonly remaining: number; readonly label: string } {
  if (!isWholeWithin(0, LONGEST_COUNTDOWN)(totalSeconds) || !isTime(elapsedMs)) {
    throw new Refusal('Invalid countdown time');
  }
  const remaining = Math.max(0, totalSeconds - Math.floor(elapsedMs / 1000));
  // Minutes don't roll over into hours: 3,600 seconds read 60:00.
  const parts = [Math.floor(remaining / 60), remaining % 60];
  return { remaining, label: parts.map((part) => String(part).padStart(2, '0')).join(':') };
}
