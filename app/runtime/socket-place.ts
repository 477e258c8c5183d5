import { openSync } from 'node:fs';
import { posix } from 'node:path';

/** In bytes. Node cuts a longer one off without a word, and the socket stands in another folder, where others may call. */
const LONGEST_PATH = 107;

/**
 * Where a socket of that name lies in the folder, whose rights are the socket's. A folder that is open has a short name
 * besides: it stays open as long as this program runs.
 */
export function socketIn(folder: string, name: string, platform: NodeJS.Platform = process.platform): string {
  const path = posix.join(folder, name);
  if (platform !== 'linux' || Buffer.byteLength(path) <= LONGEST_PATH) return path;
  return `/proc/self/fd/${openSync(folder, 'r')}/${name}`;
}
