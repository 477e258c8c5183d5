/*
 * Builders for tests: they fill in a plain note, clip or song so that a test names just the fields
 * it is about, and stand in for generated ids and fetched sounds.
 */
import {
  defaultSongArrangement,
  defaultSongTrack,
  type SongArrangement,
  type SongClip,
  type SongNote,
} from '../model/arrangement.ts';

export const noteOf = (id: string, beat: number, length: number, pitch = 60): SongNote => ({
  id,
  beat,
  length,
  pitch,
  velocity: 1,
});

/**
 * Each call makes a `notes` array of its own, so two clips share one only when a test passes it
 * in.
 */
export const clipOf = (fields: Partial<SongClip> = {}): SongClip => ({
  ...{ id: 'clip', track: 'keys', name: 'Verse', start: 0, length: 4, offset: 0, muted: false, notes: [] },
  ...fields,
});

/** With the instrument track `keys`. */
export const songOf = (fields: Partial<SongArrangement> = {}): SongArrangement => ({
  ...defaultSongArrangement(),
  tracks: { keys: defaultSongTrack('instrument') },
  ...fields,
});

/**
 * Each counter has its own count, so the first id is `new-1` again.
 */
export function countingIds(): () => string {
  let count = 0;
  return () => `new-${++count}`;
}

/** A WAV of a steady half of full scale. */
export function steadyWav(seconds: number): Blob {
  // 0.1 s gives 4800 samples, 9600 bytes.
  const samples = new Int16Array(Math.round(seconds * 48_000)).fill(16_384);
  const [size, bytes] = [(count: number) => Uint32Array.of(count), samples.byteLength];
  const format = [Uint16Array.of(1, 1), Uint32Array.of(48_000, 96_000), Uint16Array.of(2, 16)];
  // The RIFF size leaves out its own first 8 bytes: 9600 bytes of samples give 9636.
  return new Blob(['RIFF', size(36 + bytes), 'WAVEfmt ', size(16), ...format, 'data', size(bytes), samples]);
}

/** The starter sounds exist only in a build. */
export const withDrums: typeof fetch = async () => new Response(steadyWav(0.1));
