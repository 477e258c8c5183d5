import { clamp } from '../../../shared/clamp.ts';
import { Refusal } from '../../../shared/refusal.ts';

export type TimeRange = { readonly start: number; readonly end: number };

/** Where a loop stands at that time. Its end is its start again. */
export function wrapToRange(time: number, { start, end }: TimeRange): number {
  const length = end - start;
  return start + ((((time - start) % length) + length) % length);
}

/** By whole beats, and not beyond the song's start or the limit. */
export function moveSelection({ start, end }: TimeRange, shift: number, limit = Number.POSITIVE_INFINITY): TimeRange {
  const length = end - start;
  if (!(Number.isFinite(length) && length > 0 && Number.isFinite(shift) && limit >= length)) {
    throw new Refusal('Invalid selection move');
  }
  const moved = clamp(start + Math.round(shift), 0, limit - length);
  return { start: moved, end: moved + length };
}

/** `01:02:05.500` */
export function formatTakeTime(seconds: number): string {
  const ms = Math.max(0, Math.floor(seconds * 1000));
  const digits = (value: number, count = 2) => String(Math.floor(value)).padStart(count, '0');
  return `${digits(ms / 3_600_000)}:${digits((ms / 60_000) % 60)}:${digits((ms / 1000) % 60)}.${digits(ms % 1000, 3)}`;
}
