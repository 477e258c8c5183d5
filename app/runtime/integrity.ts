import { readFile } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import { fingerprintOf } from '../downloads/fingerprint.ts';
import { asRecord, isRecord } from '../shared/record.ts';

/** At the top of the runtime folder: the SHA-256 of each of its files, by relative path. Written by the build. */
const INVENTORY = 'DESKTOP-INTEGRITY.json';

/** Whether every file of the inventory, or the one named, is what was built. One that can't be read vouches for nothing. */
export async function isIntact(folder: string, only?: string): Promise<boolean> {
  try {
    const { version, files } = asRecord(JSON.parse(await readFile(join(folder, INVENTORY), 'utf8')));
    if (version !== 1 || !isRecord(files) || Object.keys(files).length === 0) return false;
    for (const [path, digest] of only ? [[only, files[only]] as const] : Object.entries(files)) {
      const file = resolve(folder, path);
      if (!file.startsWith(resolve(folder) + sep) || (await fingerprintOf(file)).sha256 !== digest) return false;
    }
    return true;
  } catch {
    return false;
  }
}
