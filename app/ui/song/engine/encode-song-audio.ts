import { type SongAudioAsset, validateSongAudio } from '../model/song-audio.ts';

/** As a song package holds it: each channel as Base64 of its little-endian 32-bit floats. */
export type PackagedSongAudio = Omit<SongAudioAsset, 'channels'> & { readonly channels: readonly string[] };

/** So many arguments fit into one call. */
const PIECE_BYTES = 16_384;

export function encodeSongAudio(asset: SongAudioAsset): PackagedSongAudio {
  validateSongAudio(asset);
  return { ...asset, channels: asset.channels.map(toBase64) };
}

/** Every computer that runs the console is little-endian: the samples lie in memory as they are wanted. */
function toBase64({ buffer, byteOffset, byteLength }: Float32Array): string {
  const bytes = new Uint8Array(buffer, byteOffset, byteLength);
  let binary = '';
  for (let at = 0; at < bytes.length; at += PIECE_BYTES) {
    binary += String.fromCharCode(...bytes.subarray(at, at + PIECE_BYTES));
  }
  return btoa(binary);
}
