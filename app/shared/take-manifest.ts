import { isNumber, isTextLike, isWholeWithin, isWithin } from './check.ts';
import { asRecord } from './record.ts';
import type { TakePeak } from './take-peaks.ts';

export const MOST_TAKE_TRACKS = 128;

/** The loop over which a take was recorded, in beats. The take holds its passes back to back. */
export type LoopCapture = { readonly tempo: number; readonly start: number; readonly end: number };

/** Its id is a channel's, or `master`, which has no role. `latency`: seconds, made up for already. */
export type RecordingTrack = {
  readonly id: string;
  readonly name: string;
  readonly role?: string;
  readonly channels: number;
  readonly latency?: number;
};

export type RecordedTrack = RecordingTrack & { readonly file: string; readonly peaks: readonly TakePeak[] };

/** `take.json`, once the take is finalised. Every track's file holds exactly `frames`. */
export type TakeManifest = {
  readonly headerBytes: 44 | 80;
  readonly loopCapture?: LoopCapture;
  readonly name: string;
  readonly sampleRate: number;
  readonly frames: number;
  /** Seconds. */
  readonly duration: number;
  readonly tap: 'processed' | 'pre-effects';
  /** ISO 8601. */
  readonly startedAt: string;
  readonly tracks: readonly RecordedTrack[];
  /** It ended on an error. It plays all the same. */
  readonly incomplete: boolean;
  readonly error: string;
};

/** The take from which the host reads, and by what a project finds it again. */
export type OpenTake = TakeManifest & { readonly manifestPath: string };

export const isTakeRate = isWholeWithin(22_050, 192_000);
export const isTakeTempo = isWithin(20, 300);
export const isTakeTrackId = isTextLike(/^[\w-]{1,120}$/);

export const isTrackList = (value: unknown): value is readonly unknown[] =>
  Array.isArray(value) && value.length >= 1 && value.length <= MOST_TAKE_TRACKS;

export function isLoopCapture(value: unknown): value is LoopCapture {
  const { tempo, start, end } = asRecord(value);
  return isTakeTempo(tempo) && isNumber(start) && isNumber(end) && start >= 0 && end > start;
}
