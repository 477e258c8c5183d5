import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import { asRecord, isRecord } from '../shared/record.ts';

/** At the top of the runtime folder: the SHA-256 of each of its files, by relative path. Written by the build. */
const INVENTORY = 'DESKTOP-INTEGRITY.json';

/** Whether every file of the inventory is what was built. An inventory that can't be read vouches for nothing. */
export async function isIntact(folder: string): Promise<boolean> {
  try {
    const { version, files } = asRecord(JSON.parse(await readFile(join(folder, INVENTORY), 'utf8')));
    if (version !== 1 || !isRecord(files) || Object.keys(files).length === 0) return false;
    for (const [path, digest] of Object.entries(files)) {
      const file = resolve(folder, path);
      if (!file.startsWith(resolve(folder) + sep) || (await digestOf(file)) !== digest) return false;
    }
    return true;
  } catch {
    return false;
  }
}

async function digestOf(file: string): Promise<string> {
  const hash = createHash('sha256');
  for await (const block of createReadStream(file)) hash.update(block);
  return hash.digest('hex');
}
