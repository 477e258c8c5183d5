import { refuseUnless } from '../refusal.ts';
import { isIntegerInRange, isNumberInRange } from './values.ts';

export type TimecodeRate = {
  readonly code: number;
  /** As the labels count them. */
  readonly fps: number;
  readonly drop: boolean;
  /** As they pass. */
  readonly exact: number;
};

const rates: readonly TimecodeRate[] = [
  { code: 0, fps: 24, drop: false, exact: 24 },
  { code: 1, fps: 25, drop: false, exact: 25 },
  { code: 2, fps: 30, drop: true, exact: 30_000 / 1001 },
  { code: 3, fps: 30, drop: false, exact: 30 },
];

export function timecodeRate(code: number): TimecodeRate {
  const rate = rates[code];
  refuseUnless(rate !== undefined, 'Invalid MTC rate');
  return rate;
}

/** 29.97 is the drop-frame rate. */
export function timecodeRateCode(fps: number): number {
  const code = [24, 25, 29.97].indexOf(fps);
  return code < 0 ? 3 : code;
}

/** Drop-frame labels skip frames 0 and 1 of each minute but every tenth. */
export function timecodeToSeconds(
  hours: number,
  minutes: number,
  seconds: number,
  frames: number,
  code: number,
): number {
  const { fps, drop, exact } = timecodeRate(code);
  refuseUnless(
    isIntegerInRange(hours, 0, 23) &&
      isIntegerInRange(minutes, 0, 59) &&
      isIntegerInRange(seconds, 0, 59) &&
      isIntegerInRange(frames, 0, fps - 1),
    'Invalid timecode label',
  );
  refuseUnless(!drop || minutes % 10 === 0 || seconds > 0 || frames > 1, 'Invalid drop-frame label');
  const allMinutes = hours * 60 + minutes;
  const skipped = drop ? 2 * (allMinutes - Math.floor(allMinutes / 10)) : 0;
  return ((allMinutes * 60 + seconds) * fps + frames - skipped) / exact;
}

export type TimecodeLockState = 'idle' | 'acquiring' | 'locked' | 'held' | 'lost';

export type TimecodeMappingPreview = {
  readonly state: 'disabled' | 'blocked' | 'held' | 'ready';
  /** Seconds of the composition. */
  readonly target?: number;
  readonly delta?: number;
  readonly jump: boolean;
  readonly reason: string;
};

/** In seconds: how far markers, offsets and the composition reach. */
export const DAY = 86_400;

/** Where external timecode would put the composition. It only tells, and moves nothing. All in seconds. */
export function previewTimecodeMapping(
  enabled: boolean,
  position: number | undefined,
  lock: TimecodeLockState,
  offset: number,
  compositionTime: number,
): TimecodeMappingPreview {
  refuseUnless(
    isNumberInRange(offset, -DAY, DAY) && isNumberInRange(compositionTime, 0, DAY),
    'Invalid timecode preview values',
  );
  const blocked = (reason: string): TimecodeMappingPreview => ({ state: 'blocked', jump: false, reason });
  if (!enabled) return { state: 'disabled', jump: false, reason: 'Preview off' };
  if (lock === 'lost') return blocked('Signal lost; reacquire required');
  if (!isNumberInRange(position, 0, Number.MAX_VALUE) || lock === 'idle' || lock === 'acquiring') {
    return blocked('Waiting for qualified timecode');
  }
  const target = position + offset;
  if (!isNumberInRange(target, 0, DAY)) return blocked('Mapped time is outside the supported composition range');
  const delta = target - compositionTime;
  const mapped = { target, delta, jump: Math.abs(delta) > 2 };
  return lock === 'held'
    ? { state: 'held', ...mapped, reason: 'Holding the last qualified frame' }
    : { state: 'ready', ...mapped, reason: 'Dry-run mapping ready' };
}
