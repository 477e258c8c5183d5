import { once } from 'node:events';
import { type ClientRequest, type IncomingMessage, request } from 'node:http';
import { connect, type Socket } from 'node:net';
import type { Duplex } from 'node:stream';

/** The lamps of a full Hue bridge take a fifth of it. */
const LARGEST_ANSWER = 2 ** 20;

export type Question = {
  readonly method?: 'GET' | 'POST' | 'PUT';
  readonly path: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: object;
};

/** `body` is nothing when it is no JSON. A redirect is an answer like any other: it is never followed. */
export type Answer = { readonly status: number; readonly body: unknown };

/** After an ordinary close the system goes on sending what is left, and a lamp that comes back would obey it. */
export function cutOff(socket: Socket): void {
  if (socket.connecting || !socket.writable) socket.destroy();
  else socket.resetAndDestroy();
}

/** A connection that lasts as long as the talk, or until the signal. */
export async function overTcp<T>(
  ip: string,
  port: number,
  signal: AbortSignal,
  talk: (socket: Socket) => Promise<T>,
): Promise<T> {
  signal.throwIfAborted();
  const socket = connect(port, ip).on('error', () => {});
  const cut = () => cutOff(socket);
  signal.addEventListener('abort', cut);
  try {
    await once(socket, 'connect', { signal });
    return await talk(socket);
  } finally {
    signal.removeEventListener('abort', cut);
    socket.destroy();
  }
}

/** One request on a connection that stands already. */
export function askOver(socket: Duplex, host: string, { method, path, headers, body }: Question): Promise<Answer> {
  const all = { Host: host, ...headers, ...(body && { 'Content-Type': 'application/json' }) };
  const asking = request({ createConnection: () => socket, method, path, headers: all });
  return answerTo(asking.end(body && JSON.stringify(body)));
}

export async function answerTo(asking: ClientRequest): Promise<Answer> {
  const response = await new Promise<IncomingMessage>((resolve, reject) =>
    asking.on('response', resolve).on('error', reject),
  );
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of response) {
    size += chunk.length;
    if (size > LARGEST_ANSWER) throw new Error('The answer is too large');
    chunks.push(chunk);
  }
  return { status: response.statusCode ?? 0, body: jsonIn(Buffer.concat(chunks)) };
}

export function jsonIn(bytes: Buffer): unknown {
  try {
    return JSON.parse(bytes.toString());
  } catch {
    return undefined;
  }
}
