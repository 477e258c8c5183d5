import { refuseUnless } from '../../../shared/refusal.ts';
import type { LoopCapture } from '../../../shared/take-manifest.ts';
import type { TimeRange } from '../../song/model/time.ts';

/** One time through the loop: where it lies in the take's files, and where in the song. */
export type LoopPass = {
  readonly index: number;
  readonly start: number;
  readonly frames: number;
  readonly beat: number;
  readonly beats: number;
};

/** The first pass runs from the start beat to the loop's end; the last ends with the recording. No loop: one pass. */
export function splitLoopPasses(
  total: number,
  sampleRate: number,
  tempo: number,
  startBeat: number,
  loop?: TimeRange,
): readonly LoopPass[] {
  refuseUnless(
    Number.isSafeInteger(total) &&
      [sampleRate, tempo, startBeat].every(Number.isFinite) &&
      Math.min(total, startBeat) >= 0 &&
      Math.min(sampleRate, tempo) > 0,
    'Invalid recording range',
  );
  refuseUnless(
    !loop || (Number.isFinite(loop.end) && loop.start >= 0 && loop.start <= startBeat && startBeat < loop.end),
    'Invalid loop range',
  );
  const passes: LoopPass[] = [];
  for (let start = 0, index = 0; start < total; index++) {
    // Each end is counted from the take's start, so that no rounding adds up.
    const endBeat = loop ? loop.end - startBeat + index * (loop.end - loop.start) : Number.POSITIVE_INFINITY;
    const end = Math.min(total, Math.round(((endBeat * 60) / tempo) * sampleRate));
    refuseUnless(end > start, 'Loop is shorter than one audio sample');
    const frames = end - start;
    const beat = loop && index > 0 ? loop.start : startBeat;
    passes.push({ index, start, frames, beat, beats: ((frames / sampleRate) * tempo) / 60 });
    start = end;
  }
  return passes;
}

/** Those of a take that began with its loop; none for a plain take. */
export const passesOf = (frames: number, sampleRate: number, loop: LoopCapture | undefined): readonly LoopPass[] =>
  loop ? splitLoopPasses(frames, sampleRate, loop.tempo, loop.start, loop) : [];

export const loopSeconds = ({ tempo, start, end }: LoopCapture): number => ((end - start) * 60) / tempo;

/** What the operator has decided for a recorded track. `take` is the index of a pass. */
export type TrackEdit = { readonly take?: number; readonly muted?: boolean };

/** By track id. */
export type TrackEdits = Readonly<Record<string, TrackEdit>>;

/** The last one, unless another was chosen. */
export const chosenPass = <Pass>(passes: readonly Pass[], edit: TrackEdit | undefined): Pass | undefined =>
  passes[edit?.take ?? -1] ?? passes.at(-1);
