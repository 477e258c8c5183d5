import { readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** What the table calls a connection that is over, whose user it has forgotten. */
const TIME_WAIT = '06';
/** The table is read in pieces while it changes: on a busy computer a connection can slip through. */
const LOOKS = 10;

type Ends = Pick<Socket, 'remoteAddress' | 'remotePort' | 'localAddress' | 'localPort'>;

/**
 * Whether a connection within this computer comes from a program of the person who runs this one: everybody with a login
 * here reaches its ports. Only Linux tells; elsewhere it is taken for granted.
 */
export function isOfOwnUser({ remoteAddress, remotePort, localAddress, localPort }: Ends): boolean {
  if (process.platform !== 'linux') return true;
  // Nobody is left at the other end of a socket that has closed: looking for them would hold up everybody else.
  if (!remoteAddress || !remotePort || !localAddress || !localPort) return false;
  const theirs = waysToWrite(remoteAddress, remotePort);
  const ours = waysToWrite(localAddress, localPort);
  for (let look = 0; look < LOOKS; look += 1) {
    for (const [, from = '', to = '', state, , , , user] of ['tcp', 'tcp6'].flatMap(tableOf)) {
      if (theirs.includes(from) && ours.includes(to)) return state !== TIME_WAIT && Number(user) === process.getuid?.();
    }
  }
  return false;
}

/** An end of a connection as the table has it: a program may reach the older family's addresses by the newer one. */
function waysToWrite(address: string, port: number): readonly string[] {
  const end = `:${port.toString(16).toUpperCase().padStart(4, '0')}`;
  if (address === '::1') return [`${'0'.repeat(24)}01000000${end}`];
  const bytes = address.replace('::ffff:', '').split('.').map(Number).reverse();
  const older = Buffer.from(bytes).toString('hex').toUpperCase() + end;
  return [older, `${'0'.repeat(16)}FFFF0000${older}`];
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
