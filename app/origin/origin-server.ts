import type { IncomingMessage, ServerResponse } from 'node:http';
import { createSecureServer, type Http2ServerRequest, type Http2ServerResponse } from 'node:http2';
import type { AddressInfo, Socket } from 'node:net';
import { type Duplex, Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { ORIGIN } from './asset-router.ts';
import { isOfOwnUser } from './own-user.ts';

type Answer = (request: Request) => Promise<Response>;
type Incoming = IncomingMessage | Http2ServerRequest;
type Outgoing = ServerResponse | Http2ServerResponse;

export type OriginServerOptions = {
  /** On loopback. The browser is told that the service origin lives there. */
  readonly port: number;
  readonly key: string | Buffer;
  readonly cert: string | Buffer;
  /** Where it fails, the page sees a failed connection: a status would be taken for the service's own word. */
  readonly answer: Answer;
  /** A page wants a socket. */
  readonly takeSocket: (request: IncomingMessage, socket: Duplex, head: Buffer) => void;
};

export type OriginServer = { readonly port: number; close(): Promise<void> };

/**
 * Node counts what a reader left unread as held for ever. At its usual limit, some 170 steps through a video would
 * close the service origin to the whole console.
 */
const UNLIMITED_MB = 1_000_000;

/**
 * The service origin on this computer. Pages speak HTTP/2 to it, where polls never hold other requests back; sockets
 * come by HTTP/1.1.
 */
export async function openOriginServer(options: OriginServerOptions): Promise<OriginServer> {
  const { key, cert, answer, takeSocket } = options;
  const server = createSecureServer(
    { key, cert, allowHTTP1: true, maxSessionMemory: UNLIMITED_MB },
    (incoming, outgoing) => void respond(incoming, outgoing, answer),
  );
  // The service takes what comes this way for the console, down to the wrong passwords that keep an operator out.
  server.prependListener('connection', (socket: Socket) => {
    if (!isOfOwnUser(socket)) socket.destroy();
  });
  const connections = new Set<Duplex>();
  server.on('secureConnection', (socket: Duplex) => {
    connections.add(socket);
    socket.on('close', () => connections.delete(socket));
  });
  server.on('upgrade', takeSocket);
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, '127.0.0.1', resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        for (const connection of connections) connection.destroy();
      }),
  };
}

async function respond(incoming: Incoming, outgoing: Outgoing, answer: Answer): Promise<void> {
  const reader = new AbortController();
  outgoing.on('close', () => reader.abort());
  try {
    const request = toRequest(incoming, reader.signal);
    // Under another name this server would tell a foreign page that it is of the same origin.
    const { origin } = new URL(request.url);
    const response = origin === ORIGIN ? await answer(request) : new Response(null, { status: 421 });
    (outgoing as ServerResponse).writeHead(response.status, toRecord(response.headers));
    // An HTTP/2 response ends with its exchange, its stream as soon as the answer is out.
    const answered = 'stream' in outgoing ? outgoing.stream : (outgoing as ServerResponse);
    if (response.body) await pipeline(Readable.fromWeb(response.body as ReadableStream), answered);
    else outgoing.end();
    // The page hears an answer only when its upload has ended: one that nobody reads would go on for ever.
    if (request.body && !incoming.complete && 'stream' in outgoing) outgoing.stream.close();
  } catch (error) {
    breakOff(outgoing, error as Error);
  }
}

function toRequest(incoming: Incoming, signal: AbortSignal): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (value !== undefined && !name.startsWith(':')) headers.set(name, String(value));
  }
  const host = incoming.headers[':authority'] ?? incoming.headers.host;
  const { method = 'GET' } = incoming;
  const body = ['GET', 'HEAD'].includes(method) ? null : (Readable.toWeb(incoming) as BodyInit);
  return new Request(`https://${host}${incoming.url}`, {
    method,
    headers,
    body,
    signal,
    duplex: 'half',
  } as RequestInit);
}

function toRecord(headers: Headers): Record<string, string | string[]> {
  const cookies = headers.getSetCookie();
  return { ...Object.fromEntries(headers), ...(cookies.length && { 'set-cookie': cookies }) };
}

/** Ends one exchange; others on the same connection go on. */
function breakOff(outgoing: Outgoing, error?: Error): void {
  if ('stream' in outgoing) outgoing.stream.destroy(error);
  else outgoing.destroy();
}
