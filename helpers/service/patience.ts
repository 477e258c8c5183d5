import type { IncomingMessage, Server } from 'node:http';
import type { Socket } from 'node:net';
import { deviceAt, isLoopback } from './network/addresses.ts';
import { LONGEST_REQUEST_MS } from './uploads/form.ts';
import { UPLOADS_PATH } from './uploads/routes.ts';

/** A slow phone on a crowded network sends its few megabytes in that time. */
const LONGEST_BODY_MS = 5 * 60_000;
/** Many phones behind one router are one device to us, and each browser opens up to six. */
const CONNECTIONS_OF_A_DEVICE = 256;
/** Together: a stranger may have many devices. This computer's are never counted among them. */
const CONNECTIONS_OF_OTHERS = 4 * CONNECTIONS_OF_A_DEVICE;

/**
 * Whoever begins requests and never ends them holds memory: hours are only for uploads, and a device has only so many
 * connections, as all others have together.
 */
export function limitPatience(server: Server, longestBodyMs = LONGEST_BODY_MS): void {
  const open = new Map<string, number>();
  let others = 0;
  server.requestTimeout = LONGEST_REQUEST_MS;
  server.on('connection', (socket: Socket) => {
    const { remoteAddress: address = '' } = socket;
    const device = deviceAt(address);
    const isOther = !isLoopback(address);
    const count = (open.get(device) ?? 0) + 1;
    if (count > CONNECTIONS_OF_A_DEVICE || (isOther && others >= CONNECTIONS_OF_OTHERS)) return socket.destroy();
    open.set(device, count);
    if (isOther) others += 1;
    socket.once('close', () => {
      if (isOther) others -= 1;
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
