import type { IncomingMessage, Server } from 'node:http';
import type { Socket } from 'node:net';
import { LONGEST_REQUEST_MS } from './uploads/form.ts';
import { UPLOADS_PATH } from './uploads/routes.ts';

/** A slow phone on a crowded network sends its few megabytes in that time. */
const LONGEST_BODY_MS = 5 * 60_000;
/** Many phones behind one router are one device to us, and each browser opens up to six. */
const CONNECTIONS_OF_A_DEVICE = 256;

/**
 * Whoever begins requests and never ends them holds memory: hours are only for uploads, and a device has only so many
 * connections.
 */
export function limitPatience(server: Server, longestBodyMs = LONGEST_BODY_MS): void {
  const open = new Map<string, number>();
  server.requestTimeout = LONGEST_REQUEST_MS;
  server.on('connection', (socket: Socket) => {
    const { remoteAddress: device = '' } = socket;
    const count = (open.get(device) ?? 0) + 1;
    if (count > CONNECTIONS_OF_A_DEVICE) return socket.destroy();
    open.set(device, count);
    socket.once('close', () => {
      const left = (open.get(device) ?? 1) - 1;
      if (left > 0) open.set(device, left);
      else open.delete(device);
    });
  });
  server.on('request', (request: IncomingMessage) => {
    if (request.complete || request.url?.split('?')[0] === UPLOADS_PATH) return;
    const late = setTimeout(() => request.complete || request.socket.destroy(), longestBodyMs).unref();
    request.once('close', () => clearTimeout(late));
  });
}
