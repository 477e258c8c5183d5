import { connect } from 'node:net';
import { within } from '../../app/shared/waiting.ts';

/** Milliseconds. */
const LONGEST_CALL = 5000;
/** Node would give a slow line a quarter of a second for each of a server's addresses. */
const LONGEST_ATTEMPT = 1500;

/** Whether there is a way to that server, and somebody at its port. It is told nothing. */
export async function takesCalls(rtmpUrl: string): Promise<boolean> {
  const { protocol, hostname, port } = new URL(rtmpUrl);
  const call = connect({
    host: hostname.replace(/^\[(.*)\]$/, '$1'),
    port: Number(port) || (protocol === 'rtmps:' ? 443 : 1935),
    autoSelectFamilyAttemptTimeout: LONGEST_ATTEMPT,
  });
  const answer = new Promise<boolean>((resolve) => {
    call.once('connect', () => resolve(true)).once('error', () => resolve(false));
  });
  const isTaken = await within(LONGEST_CALL, answer);
  call.destroy();
  return isTaken ?? false;
}
