import { isListOf, isWholeWithin } from './check.ts';
import { asRecord, type Loose } from './record.ts';
import { samplesOf } from './take-peaks.ts';

/** A `write` as it crosses the bridge: 48 tracks take a third of the time in one array. Other requests stay as they are. */
export function joinBlock(request: unknown): unknown {
  const { buffers, ...fields } = asRecord(request);
  if (!Array.isArray(buffers)) return request;
  const tracks = buffers.map((buffer) => samplesOf(buffer) ?? []);
  const joined = new Float32Array(tracks.reduce((sum, { length }) => sum + length, 0));
  let end = 0;
  const ends = tracks.map((samples) => {
    joined.set(samples, end);
    end += samples.length;
    return end;
  });
  return { ...fields, joined, ends };
}

/** The `write` as it was asked for. Nothing is copied. */
export function splitBlock({ joined, ends, ...fields }: Loose): Loose {
  if (!(joined instanceof Float32Array && isListOf(isWholeWithin(0, joined.length))(ends))) return fields;
  return { ...fields, buffers: ends.map((end, at) => joined.subarray(ends[at - 1] ?? 0, end)) };
}
