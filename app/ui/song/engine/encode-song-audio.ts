import { isListOf, isTextUpTo } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { MOST_AUDIO_BYTES, type SongAudioAsset, validateSongAudio } from '../model/song-audio.ts';

// The browser has these, ten times as fast as `btoa`; the language's edition that we compile for hasn't.
declare global {
  interface Uint8Array {
    toBase64(): string;
  }
  interface Uint8ArrayConstructor {
    fromBase64(text: string): Uint8Array<ArrayBuffer>;
  }
}

/** As a song package holds it: each channel as Base64 of its little-endian 32-bit floats. */
export type SongPackageAsset = Omit<SongAudioAsset, 'channels'> & { readonly channels: readonly string[] };

const INVALID = 'Invalid song audio package';
const isChannelTexts = isListOf(isTextUpTo(Math.floor((MOST_AUDIO_BYTES * 4) / 3) + 8));

/** Every computer that runs the console is little-endian: the samples lie in memory as they are wanted. */
export function encodeSongAudio(asset: SongAudioAsset): SongPackageAsset {
  validateSongAudio(asset);
  const channels = asset.channels.map(({ buffer, byteOffset, byteLength }) =>
    new Uint8Array(buffer, byteOffset, byteLength).toBase64(),
  );
  return { ...asset, channels };
}

export function decodeSongAudio(entry: unknown): SongAudioAsset {
  const { channels } = asRecord(entry);
  refuseUnless(isChannelTexts(channels) && channels.length <= 2, INVALID);
  const asset = { ...asRecord(entry), channels: channels.map(samplesOf) };
  validateSongAudio(asset);
  return asset;
}

function samplesOf(text: string): Float32Array {
  let bytes: Uint8Array<ArrayBuffer>;
  try {
    bytes = Uint8Array.fromBase64(text);
  } catch {
    throw new Refusal(INVALID);
  }
  refuseUnless(bytes.length % 4 === 0, 'Invalid song PCM');
  return new Float32Array(bytes.buffer, 0, bytes.length / 4);
}
