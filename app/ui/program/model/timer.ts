import { isFlag, isNullOr, isOneOf, isOptional, isRecordOf, isTextUpTo, isWithin } from '../../../shared/check.ts';
import { Refusal } from '../../../shared/refusal.ts';

/** A countdown or a clock. Holds wall-clock times, never a ticking value: every window shows the same second. */
export type TimerState = {
  /** `target` counts down to a date and time; `clock` shows the time of day. */
  readonly mode: 'countdown' | 'target' | 'stopwatch' | 'clock';
  readonly durationMs: number;
  /** Counted before the current run. */
  readonly elapsedMs: number;
  /** When the current run began. */
  readonly startedAt: number | null;
  readonly targetAt: number;
  readonly startOnTake: boolean;
  /** When the operator last gave it a time: a clock on air goes on until it gets another, though it be as long. */
  readonly setAt?: number;
  /** `hours`: always with hours. */
  readonly format: 'compact' | 'hours';
  /** What a countdown shows at zero. */
  readonly finish: 'zero' | 'message' | 'overtime' | 'hide';
  readonly message: string;
  readonly appearance: 'clean' | 'panel' | 'pill';
  readonly progress: boolean;
  readonly warningSeconds: number;
  readonly hour12: boolean;
  readonly background?: boolean;
  /** The box, in percent of the picture. */
  readonly widthPercent?: number;
  readonly heightPercent?: number;
};

const LONGEST_MS = 3_599_999_000;
const LATEST_DATE = 8_640_000_000_000_000;

const isSize = isOptional(isWithin(1, 400));

export const isTimer = isRecordOf<TimerState>({
  mode: isOneOf(['countdown', 'target', 'stopwatch', 'clock']),
  durationMs: isWithin(0, LONGEST_MS),
  elapsedMs: isWithin(0, LONGEST_MS),
  startedAt: isNullOr(isWithin(0, Number.MAX_VALUE)),
  targetAt: isWithin(0, LATEST_DATE),
  startOnTake: isFlag,
  setAt: isOptional(isWithin(0, LATEST_DATE)),
  format: isOneOf(['compact', 'hours']),
  finish: isOneOf(['zero', 'message', 'overtime', 'hide']),
  message: isTextUpTo(160),
  appearance: isOneOf(['clean', 'panel', 'pill']),
  progress: isFlag,
  warningSeconds: isWithin(0, 3600),
  hour12: isFlag,
  background: isOptional(isFlag),
  widthPercent: isSize,
  heightPercent: isSize,
});

export function defaultTimer(countdown = true): TimerState {
  return {
    mode: countdown ? 'countdown' : 'stopwatch',
    durationMs: 300_000,
    elapsedMs: 0,
    startedAt: null,
    targetAt: 0,
    startOnTake: true,
    format: 'compact',
    finish: 'zero',
    message: 'Starting now',
    appearance: 'clean',
    progress: true,
    warningSeconds: 30,
    hour12: false,
  };
}

/** The clock of a game waits for the referee, not for TAKE. */
export const waitingCountdown: TimerState = { ...defaultTimer(), startOnTake: false };

export function timerOrDefault(value: unknown, countdown = true): TimerState {
  return isTimer(value) ? value : defaultTimer(countdown);
}

export function startTimer(timer: TimerState, now: number): TimerState {
  return timer.startedAt === null ? { ...timer, startedAt: now } : timer;
}

export function timerElapsedMs(timer: Pick<TimerState, 'elapsedMs' | 'startedAt'>, now: number): number {
  return timer.elapsedMs + (timer.startedAt === null ? 0 : Math.max(0, now - timer.startedAt));
}

export type ClockAction = 'start' | 'pause' | 'reset';

export function applyTimerAction(timer: TimerState, action: ClockAction, now: number): TimerState {
  if (!isTimer(timer)) throw new Refusal('Invalid timer layer');
  if (!Number.isFinite(now) || now < 0) throw new Refusal('Invalid timer clock');
  if (action === 'reset') return { ...timer, elapsedMs: 0, startedAt: null };
  if (action === 'start') return startTimer(timer, now);
  // The next TAKE must not start again what was stopped by hand.
  return {
    ...timer,
    elapsedMs: Math.min(LONGEST_MS, timerElapsedMs(timer, now)),
    startedAt: null,
    startOnTake: false,
  };
}
