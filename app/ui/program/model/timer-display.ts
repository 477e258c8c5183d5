import { clamp } from '../../../shared/clamp.ts';
import { type TimerState, timerElapsedMs } from './timer.ts';

/** What a clock shows at one moment. */
export type TimerReadout = {
  readonly text: string;
  readonly visible: boolean;
  readonly warning: boolean;
  /** 1 to 0; `null` where there is nothing to measure. */
  readonly progress: number | null;
  readonly expired: boolean;
};

export function formatTimerClock(ms: number, showHours = false, roundUp = false): string {
  const seconds = Math.max(0, roundUp ? Math.ceil(ms / 1000) : Math.floor(ms / 1000));
  const [hours, minutes] = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  const parts = showHours || hours > 0 ? [hours, minutes, seconds % 60] : [minutes, seconds % 60];
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
}

/** As a length is written: 0:59, 1:02:05. */
export function formatDuration(seconds: number): string {
  return formatTimerClock(1000 * seconds).replace(/^0/, '');
}

function timeOfDay(now: number, hour12: boolean): string {
  return new Date(now).toLocaleTimeString('en-US', {
    hour: '2-digit',
    minute: '2-digit',
    second: '2-digit',
    hourCycle: hour12 ? 'h12' : 'h23',
  });
}

/** A countdown shows a second until it is over, a stopwatch once it is full. */
export function timerDisplay(timer: TimerState, now: number): TimerReadout {
  const { mode, finish } = timer;
  const showHours = timer.format === 'hours';
  const still = { visible: true, warning: false, progress: null, expired: false };
  if (mode === 'clock') return { ...still, text: timeOfDay(now, timer.hour12) };
  const elapsed = timerElapsedMs(timer, now);
  if (mode === 'stopwatch') return { ...still, text: formatTimerClock(elapsed, showHours) };

  const left = mode === 'target' ? timer.targetAt - now : timer.durationMs - elapsed;
  const expired = left <= 0;
  const texts = {
    zero: () => formatTimerClock(left, showHours, true),
    message: () => timer.message,
    overtime: () => `+${formatTimerClock(-left, showHours)}`,
    hide: () => formatTimerClock(0, showHours),
  };
  return {
    text: texts[expired ? finish : 'zero'](),
    visible: !(expired && finish === 'hide'),
    warning: left <= timer.warningSeconds * 1000,
    progress: mode === 'countdown' && timer.durationMs > 0 ? clamp(left / timer.durationMs, 0, 1) : null,
    expired,
  };
}
