import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';

/** What a file is, or must be by the word of whoever published it. */
export type Fingerprint = { readonly size: number; readonly sha256: string };

export async function fingerprintOf(file: string): Promise<Fingerprint> {
  const hash = createHash('sha256');
  let size = 0;
  for await (const block of createReadStream(file)) {
    size += block.length;
    hash.update(block);
  }
  return { size, sha256: hash.digest('hex') };
}

/** A file that can't be read matches nothing. */
export function fileMatches(file: string, expected: Fingerprint): Promise<boolean> {
  return fingerprintOf(file).then(
    ({ size, sha256 }) => size === expected.size && sha256 === expected.sha256,
    () => false,
  );
}
