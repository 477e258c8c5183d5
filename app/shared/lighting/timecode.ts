import { refuseUnless } from '../refusal.ts';
import { isNumberInRange } from './values.ts';

export type TimecodeLockState = 'idle' | 'acquiring' | 'locked' | 'held' | 'lost';

export type TimecodeMappingPreview = {
  readonly state: 'disabled' | 'blocked' | 'held' | 'ready';
  /** Seconds of the composition. */
  readonly target?: number;
  readonly delta?: number;
  readonly jump: boolean;
  readonly reason: string;
};

const DAY = 86_400;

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
