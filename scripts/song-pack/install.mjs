// Puts the song studio's twelve starter sounds into a build.
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makeDrums, RATE } from './drums.mjs';
import { makeGrooves } from './grooves.mjs';

/** Mono, 16 bits. @param {Float64Array} samples */
function wavOf(samples) {
  const file = Buffer.alloc(44 + 2 * samples.length);
  file.write('RIFF....WAVEfmt ');
  file.writeUInt32LE(file.length - 8, 4);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(2 * RATE, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(2 * samples.length, 40);
  for (const [at, sample] of samples.entries()) file.writeInt16LE(Math.round(sample * 32_767), 44 + 2 * at);
  return file;
}

/** The WAV files by their names, without the ending. */
export function makeSongPack() {
  const drums = makeDrums();
  return new Map(Object.entries({ ...drums, ...makeGrooves(drums) }).map(([name, samples]) => [name, wavOf(samples)]));
}

/** @param {string} folder */
export async function installSongPack(folder) {
  await mkdir(folder, { recursive: true });
  for (const [name, file] of makeSongPack()) await writeFile(join(folder, `${name}.wav`), file);
}
