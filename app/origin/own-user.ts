import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** What the table calls a connection that is over, whose user it has forgotten. */
const TIME_WAIT = '06';
/** The table is read in pieces while it changes: on a busy computer a connection can slip through. */
const LOOKS = 10;

/**
 * Whether a connection within this computer comes from a program of the person who runs this one: everybody with a login
 * here reaches its ports. Only Linux tells; elsewhere it is taken for granted.
 */
export function isOfOwnUser({ remotePort = 0, localPort = 0 }: Pick<Socket, 'remotePort' | 'localPort'>): boolean {
  if (process.platform !== 'linux') return true;
  const [theirs, ours] = [remotePort, localPort].map((port) => `:${port.toString(16).toUpperCase().padStart(4, '0')}`);
  for (let look = 0; look < LOOKS; look += 1) {
    const users = ['tcp', 'tcp6'].flatMap((family) =>
      tableOf(family).flatMap(([, from = '', to = '', state, , , , user]) =>
        state !== TIME_WAIT && from.endsWith(`${theirs}`) && to.endsWith(`${ours}`) ? [Number(user)] : [],
      ),
    );
    // The same two ports may join other addresses too: then all of them must be ours.
    if (users.length > 0) return users.every((user) => user === process.getuid?.());
  }
  return false;
}

/** The words of each line. */
function tableOf(family: string): readonly (readonly string[])[] {
  try {
    const lines = readFileSync(`/proc/net/${family}`, 'utf8').split('\n');
    return lines.map((line) => line.trim().split(/\s+/));
  } catch {
    // A computer without the newer family has no such table.
    return [];
  }
}
