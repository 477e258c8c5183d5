import { open, readFile, realpath, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isListOf, isNumber, isOneOf, isText, isWholeWithin } from '../shared/check.ts';
import { LONGEST_READ, type PlaybackBlock } from '../shared/multitrack.ts';
import { asRecord, type Loose } from '../shared/record.ts';
import { Refusal, refuseUnless } from '../shared/refusal.ts';
import {
  isLoopCapture,
  isTakeRate,
  isTakeTrackId,
  isTrackList,
  type OpenTake,
  type RecordedTrack,
} from '../shared/take-manifest.ts';
import { extremesOf, MOST_PEAKS, type TakePeak } from '../shared/take-peaks.ts';
import { MANIFEST_NAME } from './manifest-file.ts';
import { HEADER_BYTES, SAMPLE_BYTES, wavHeader } from './wav-header.ts';

/** The peaks of 128 tracks come to 38 MiB. */
const LARGEST_MANIFEST = 64 * 2 ** 20;

const textOr = <T>(value: unknown, fallback: T) => (isText(value) ? value : fallback);

/** A take whose files agree with its manifest, and lie in its folder. */
export async function openTake(path: string): Promise<OpenTake> {
  const [folder, manifestPath] = await Promise.all([realpath(dirname(path)), realpath(path)]);
  refuseUnless(manifestPath === join(folder, MANIFEST_NAME), 'Choose a Corvellan take.json file');
  const fields = await readManifest(manifestPath);
  const { frames, sampleRate, tracks: entries, loopCapture, headerBytes = 44 } = fields;
  refuseUnless(
    isWholeWithin(1, Number.MAX_SAFE_INTEGER)(frames) && isTakeRate(sampleRate) && isTrackList(entries),
    'Invalid take manifest',
  );
  refuseUnless(loopCapture === undefined || isLoopCapture(loopCapture), 'Invalid capture loop');
  refuseUnless(isOneOf([44, 80])(headerBytes), 'Invalid WAV header size');

  const tracks: RecordedTrack[] = [];
  for (const entry of entries) {
    const track = trackOf(asRecord(entry), tracks, frames);
    const file = await trackPath(folder, track);
    const { size } = await stat(file);
    refuseUnless(
      size === headerBytes + frames * track.channels * SAMPLE_BYTES &&
        wavHeader(sampleRate, track.channels, frames, headerBytes === HEADER_BYTES).equals(
          await readAt(file, 0, headerBytes),
        ),
      'Unsupported or incomplete WAV track',
    );
    tracks.push(track);
  }
  return {
    headerBytes,
    loopCapture,
    name: textOr(fields.name, basename(folder)),
    sampleRate,
    frames,
    duration: frames / sampleRate,
    tap: fields.tap === 'processed' ? 'processed' : 'pre-effects',
    startedAt: textOr(fields.startedAt, ''),
    tracks,
    incomplete: fields.incomplete === true,
    error: textOr(fields.error, ''),
    manifestPath,
  };
}

export async function readTake(take: OpenTake | undefined, { id, start, frames }: Loose): Promise<PlaybackBlock> {
  const track = take?.tracks.find((one) => one.id === id);
  refuseUnless(
    take !== undefined &&
      track !== undefined &&
      isWholeWithin(0, take.frames - 1)(start) &&
      isWholeWithin(1, LONGEST_READ)(frames),
    'Invalid playback range',
  );
  const file = await trackPath(dirname(take.manifestPath), track);
  const count = Math.min(frames, take.frames - start);
  const frameBytes = track.channels * SAMPLE_BYTES;
  const pcm = new Float32Array((await readAt(file, take.headerBytes + start * frameBytes, count * frameBytes)).buffer);
  refuseUnless(extremesOf(pcm) !== undefined, 'Invalid playback PCM');
  return { frames: count, pcm };
}

async function readManifest(path: string): Promise<Loose> {
  const found = await stat(path);
  refuseUnless(found.isFile() && found.size <= LARGEST_MANIFEST, 'Invalid take manifest');
  const text = await readFile(path, 'utf8');
  try {
    return asRecord(JSON.parse(text));
  } catch {
    throw new Refusal('Invalid take manifest');
  }
}

function trackOf(entry: Loose, earlier: readonly RecordedTrack[], frames: number): RecordedTrack {
  const { id, name, role, channels, latency, file, peaks = [] } = entry;
  refuseUnless(
    isTakeTrackId(id) &&
      earlier.every((track) => track.id !== id) &&
      isOneOf([1, 2])(channels) &&
      isText(file) &&
      file === basename(file),
    'Invalid take track',
  );
  const isPeak = (peak: unknown): peak is TakePeak => {
    const { start, end, min, max } = asRecord(peak);
    return (
      isNumber(min) && isNumber(max) && isNumber(start) && isNumber(end) && start >= 0 && start < end && end <= frames
    );
  };
  refuseUnless(isListOf(isPeak)(peaks) && peaks.length <= MOST_PEAKS, 'Invalid waveform data');
  return {
    id,
    name: textOr(name, id),
    role: textOr(role, undefined),
    channels,
    latency: isNumber(latency) ? latency : undefined,
    file,
    peaks,
  };
}

/** Looked up anew each time: a file can become a link after the take was opened. */
async function trackPath(folder: string, { file }: RecordedTrack): Promise<string> {
  const path = await realpath(join(folder, file));
  refuseUnless(dirname(path) === folder, 'Track is outside the selected take');
  return path;
}

async function readAt(path: string, position: number, length: number): Promise<Uint8Array> {
  const bytes = new Uint8Array(length);
  const file = await open(path, 'r');
  try {
    for (let done = 0; done < length; ) {
      const { bytesRead } = await file.read(bytes, done, length - done, position + done);
      refuseUnless(bytesRead > 0, 'Recorded track was truncated');
      done += bytesRead;
    }
    return bytes;
  } finally {
    await file.close();
  }
}
