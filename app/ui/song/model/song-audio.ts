/*
 * Describes decoded audio held in memory and checks unknown values against that description. Small
 * checks are combined into one for the whole record, and the asserting function at the end throws
 * the same refusal whichever of them failed.
 */
import { type Check, isListOf, isRecordOf, isTextUpTo, isWholeWithin } from '../../../shared/check.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { isSongId } from './arrangement.ts';

/** Decoded sound that clips play. */
export type SongAudioAsset = {
  readonly id: string;
  readonly name: string;
  /** Hz. */
  readonly rate: number;
  readonly channels: readonly Float32Array[];
};

/** Of one sound, and of all sounds in a package. */
export const MOST_AUDIO_BYTES = 256 * 2 ** 20;

export const UNSUPPORTED_AUDIO = 'Unsupported song audio asset (mono/stereo, up to 256 MB decoded)';

export const bytesOf = ({ channels }: SongAudioAsset): number =>
  channels.reduce((sum, { byteLength }) => sum + byteLength, 0);

/** A plain loop: `every` takes six times as long over these many. */
function isAllFinite(samples: Float32Array): boolean {
  for (let index = 0; index < samples.length; index += 1) if (!Number.isFinite(samples[index])) return false;
  return true;
}

const isSamples: Check<Float32Array> = (value) => value instanceof Float32Array;

function isSound(value: unknown): value is readonly Float32Array[] {
  if (!isListOf(isSamples)(value)) return false;
  const [first] = value;
  // The cheap tests come first, so samples are scanned only once their size is within bounds. An
  // empty list or an empty first channel fails at `!first?.length`. Multiplying the first
  // channel's bytes is enough because the next line demands equal lengths: in stereo, each channel
  // may have up to 33,554,432 samples of 4 bytes.
  if (!first?.length || value.length > 2 || first.byteLength * value.length > MOST_AUDIO_BYTES) return false;
  return value.every((samples) => samples.length === first.length && isAllFinite(samples));
}

const isSongAudio = isRecordOf<SongAudioAsset>({
  id: isSongId,
  name: isTextUpTo(120),
  rate: isWholeWithin(8000, 192_000),
  channels: isSound,
});

export function validateSongAudio(asset: unknown): asserts asset is SongAudioAsset {
  if (!isSongAudio(asset)) throw new Refusal(UNSUPPORTED_AUDIO);
}
