import { open, rename, rm, writeFile } from 'node:fs/promises';
import { orUndo } from '../shared/endings.ts';
import type { TakeManifest } from '../shared/take-manifest.ts';
import { writeAt } from './take-wav-file.ts';

export const MANIFEST_NAME = 'take.json';

/** Whole or not at all. */
export async function writeManifest(path: string, manifest: object): Promise<void> {
  const staged = `${path}.tmp`;
  const write = async (): Promise<void> => {
    await writeFile(staged, JSON.stringify(manifest, null, 2), { flush: true });
    await rename(staged, path);
  };
  await orUndo(write, () => rm(staged, { force: true }).catch(() => {}));
}

/** A full disk has only the room of the provisional manifest: the take then opens, without its waveforms. */
export async function writeFinalManifest(path: string, manifest: TakeManifest): Promise<void> {
  const bare = { ...manifest, tracks: manifest.tracks.map((track) => ({ ...track, peaks: [] })) };
  await writeManifest(path, manifest)
    .catch(() => overwrite(path, JSON.stringify(bare, null, 2)))
    // The error's text may be just what doesn't fit into the file's last block.
    .catch(() => overwrite(path, JSON.stringify(bare)));
}

async function overwrite(path: string, text: string): Promise<void> {
  const bytes = Buffer.from(text);
  const file = await open(path, 'r+');
  try {
    await writeAt(file, bytes, 0);
    await file.truncate(bytes.length);
    await file.sync();
  } finally {
    await file.close();
  }
}
