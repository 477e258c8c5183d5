import { Agent, type ClientRequestArgs } from 'node:http';
import { Agent as SecureAgent } from 'node:https';
import { connect, type Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';

export const REQUEST_MS = 4000;
const LARGEST_REPLY = 512 * 1024;
const MOST_UNFINISHED = 8;

/**
 * Finds a reply whose declarations have no "=". The library would search all of the rest for each one's, and hold up the
 * host for seconds.
 */
function unfinishedDeclarations(): (piece: Buffer) => boolean {
  let [last, unfinished] = ['', 0];
  return (piece) => {
    const words = last + piece.toString('latin1');
    last = words.slice(-4);
    for (const sign of words.match(/xmlns|=/g) ?? []) {
      unfinished = sign === '=' ? 0 : unfinished + 1;
      if (unfinished > MOST_UNFINISHED) return true;
    }
    return false;
  };
}

/** A connection for each request, cut when the reply drips, floods or is made to be searched for ever. */
export function impatientAgent(isSecure: boolean): Agent {
  const createConnection = ({ host, port }: ClientRequestArgs): Socket => {
    const place = { host: String(host), port: Number(port) };
    const socket = isSecure ? connectSecurely(place) : connect(place);
    const deadline = setTimeout(() => socket.destroy(), REQUEST_MS);
    socket.on('close', () => clearTimeout(deadline));
    const isEndless = unfinishedDeclarations();
    socket.on('data', (piece) => {
      if (socket.bytesRead > LARGEST_REPLY || isEndless(piece)) socket.destroy();
    });
    return socket;
  };
  return Object.assign(isSecure ? new SecureAgent() : new Agent(), { createConnection });
}
