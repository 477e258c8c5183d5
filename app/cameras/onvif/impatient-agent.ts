import { Agent, type ClientRequestArgs } from 'node:http';
import { Agent as SecureAgent } from 'node:https';
import { connect, type Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';

export const REQUEST_MS = 4000;
const LARGEST_REPLY = 512 * 1024;

/** A connection for each request, cut when the reply drips or floods. */
export function impatientAgent(isSecure: boolean): Agent {
  const createConnection = ({ host, port }: ClientRequestArgs): Socket => {
    const place = { host: String(host), port: Number(port) };
    const socket = isSecure ? connectSecurely(place) : connect(place);
    const deadline = setTimeout(() => socket.destroy(), REQUEST_MS);
    socket.on('close', () => clearTimeout(deadline));
    socket.on('data', () => socket.bytesRead > LARGEST_REPLY && socket.destroy());
    return socket;
  };
  return Object.assign(isSecure ? new SecureAgent() : new Agent(), { createConnection });
}
