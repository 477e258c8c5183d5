import { createHmac, randomBytes } from 'node:crypto';
import { linkSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { socketIn } from './socket-place.ts';

/** Says what only a program that knows the secret can say. */
export type Proof = (...words: readonly (string | number)[]) => string;

/**
 * By the secret of a data folder the programs that work on it know each other. Only the folder's owner can read it: a
 * port, a header and the name of a process can be anybody's. It is made when it is first needed.
 */
export function proofOf(folder: string): Proof {
  const secret = read(folder) ?? make(folder);
  return (...words) => createHmac('sha256', secret).update(words.join(' ')).digest('hex');
}

const placeIn = (folder: string) => join(folder, 'secret');

/** Nothing as well when a computer that lost its power has left it empty. */
function read(folder: string): string | undefined {
  try {
    return /^[0-9a-f]{64}$/.exec(readFileSync(placeIn(folder), 'utf8'))?.[0];
  } catch (problem) {
    if ((problem as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw problem;
  }
}

function make(folder: string): string {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const draft = `${placeIn(folder)}-${process.pid}`;
  writeFileSync(draft, randomBytes(32).toString('hex'), { mode: 0o600 });
  try {
    // Of two programs that make one at once, the later finds the earlier one's.
    linkSync(draft, placeIn(folder));
  } catch {
    // Or an empty one; and not every disk has links.
    if (!read(folder)) renameSync(draft, placeIn(folder));
  }
  rmSync(draft, { force: true });
  return readFileSync(placeIn(folder), 'utf8');
}

/** Where the service hears the host. No other user can listen there, or call. On Windows a pipe has only its name. */
export function hostLine(folder: string, platform: NodeJS.Platform = process.platform): string {
  return platform === 'win32'
    ? `\\\\.\\pipe\\corvellan-${proofOf(folder)('host line')}`
    : socketIn(folder, 'hostline', platform);
}
