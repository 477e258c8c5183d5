import { type Check, isListOf, isRecordOf, isTextLike, isTextUpTo, isWholeWithin } from '../../../shared/check.ts';
import { Refusal } from '../../../shared/refusal.ts';

/** Decoded sound that clips play. */
export type SongAudioAsset = {
  readonly id: string;
  readonly name: string;
  /** Hz. */
  readonly rate: number;
  readonly channels: readonly Float32Array[];
};

const MOST_BYTES = 256 * 2 ** 20;

const isSamples: Check<Float32Array> = (value) => value instanceof Float32Array;

function isSound(value: unknown): value is readonly Float32Array[] {
  if (!isListOf(isSamples)(value)) return false;
  const [first] = value;
  if (!first?.length || value.length > 2 || first.byteLength * value.length > MOST_BYTES) return false;
  return value.every((samples) => samples.length === first.length && samples.every(Number.isFinite));
}

const isSongAudio = isRecordOf<SongAudioAsset>({
  id: isTextLike(/^[\w-]{1,120}$/),
  name: isTextUpTo(120),
  rate: isWholeWithin(8000, 192_000),
  channels: isSound,
});

export function validateSongAudio(asset: unknown): asserts asset is SongAudioAsset {
  if (!isSongAudio(asset)) throw new Refusal('Unsupported song audio asset (mono/stereo, up to 256 MB decoded)');
}
