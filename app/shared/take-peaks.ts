/** The lowest and the highest sample of a stretch of frames, zero among them. `end` is not part of it. */
export type TakePeak = { readonly start: number; readonly end: number; readonly min: number; readonly max: number };

export type Extremes = Pick<TakePeak, 'min' | 'max'>;

/** Frames. A take travels from the audio thread to the disk in blocks of at most so many. */
export const LONGEST_BLOCK = 4096;
export const MOST_PEAKS = 2048;

/** Floats, or their bytes. Nothing for anything else. */
export function samplesOf(buffer: unknown): Float32Array | undefined {
  if (buffer instanceof Float32Array) return buffer;
  if (buffer instanceof Uint8Array) return samplesOf(new Uint8Array(buffer).buffer);
  return buffer instanceof ArrayBuffer && buffer.byteLength % 4 === 0 ? new Float32Array(buffer) : undefined;
}

/** Nothing when one of the samples is no finite number. */
export function extremesOf(samples: Float32Array): Extremes | undefined {
  let [min, max, sum] = [0, 0, 0];
  for (let at = 0; at < samples.length; at++) {
    const sample = samples[at] ?? 0;
    if (sample < min) min = sample;
    if (sample > max) max = sample;
    sum += sample;
  }
  return Number.isFinite(sum) ? { min, max } : undefined;
}

const lengthOf = ({ start, end }: TakePeak): number => end - start;

const merged = (first: TakePeak, second = first): TakePeak => ({
  start: first.start,
  end: second.end,
  min: Math.min(first.min, second.min),
  max: Math.max(first.max, second.max),
});

/**
 * Adds a block's peak to a track's list. A full list is halved; from then on its last peak grows until it is as long as
 * the first, so that the start of a service is drawn as finely as its end.
 */
export function appendPeak(peaks: TakePeak[], peak: TakePeak): void {
  const [first, last] = [peaks[0], peaks.at(-1)];
  if (first && last && lengthOf(first) > LONGEST_BLOCK && lengthOf(last) < lengthOf(first)) {
    peaks[peaks.length - 1] = merged(last, peak);
  } else if (peaks.push(peak) > MOST_PEAKS) {
    const halved = peaks.flatMap((one, at) => (at % 2 === 0 ? [merged(one, peaks[at + 1])] : []));
    peaks.splice(0, peaks.length, ...halved);
  }
}
