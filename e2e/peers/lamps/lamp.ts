import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';

/** What a test can see of a device, and change at it. */
export type Lamp = { readonly state: Record<string, unknown>; readonly heard: unknown[] };

export const BROADCAST = '10.77.0.255';

export async function udpAt(address: string, port: number): Promise<Socket> {
  const socket = createSocket({ type: 'udp4', reuseAddr: true }).on('error', () => {});
  await once(socket.bind(port, address), 'listening');
  socket.setBroadcast(true);
  return socket;
}

export const answeringJson =
  (answer: (request: IncomingMessage, body: Record<string, unknown>, response: ServerResponse) => unknown) =>
  async (request: IncomingMessage, response: ServerResponse) => {
    const body = JSON.parse((await text(request).catch(() => '')) || '{}');
    response.end(JSON.stringify(answer(request, body, response)));
  };
