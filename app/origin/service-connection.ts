import { once } from 'node:events';
import { type IncomingHttpHeaders, type IncomingMessage, request as startRequest } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import type { Fetch } from './request-forwarder.ts';

/** Headers that concern one connection only. */
const ofConnection = ['connection', 'keep-alive', 'proxy-connection', 'transfer-encoding', 'upgrade'];
const withoutBody = [204, 205, 304];

/** Its own line to the host, or a port of this computer. */
export type ServicePlace = { readonly socketPath: string } | { readonly port: number };

/**
 * Reaches the service on this computer. Everything passes as it is and as it comes: whole videos, parts of files,
 * redirects and cookies are between the page and the service.
 */
export function serviceConnection(place: ServicePlace): Fetch {
  return async (request, headers) => {
    const { host, pathname, search } = new URL(request.url);
    const outgoing = startRequest({
      host: '127.0.0.1',
      ...place,
      method: request.method,
      path: pathname + search,
      // A service that hangs up on an upload it doesn't read takes its answer with it: we hang up, after the answer.
      headers: { ...Object.fromEntries(passedOn(headers)), host, connection: 'keep-alive' },
      signal: request.signal,
      agent: false,
    });
    // Whoever waits for the answer, or reads it, hears of a failure.
    outgoing.on('error', () => {});
    // Node stops listening to a connection that has served: a page that leaves just then would end this program.
    outgoing.on('socket', (socket) => socket.on('error', () => {}));
    if (request.body) pipeline(Readable.fromWeb(request.body as ReadableStream), outgoing).catch(() => {});
    else outgoing.end();

    const [incoming] = (await once(outgoing, 'response')) as [IncomingMessage];
    const { statusCode: status = 502 } = incoming;
    const isEmpty = request.method === 'HEAD' || withoutBody.includes(status);
    if (isEmpty) incoming.resume();
    const body = isEmpty ? null : (Readable.toWeb(incoming) as BodyInit);
    return new Response(body, { status, headers: passedOn(toHeaders(incoming.headers)) });
  };
}

function toHeaders(incoming: IncomingHttpHeaders): Headers {
  const headers = new Headers();
  for (const [name, value = []] of Object.entries(incoming)) {
    for (const one of [value].flat()) headers.append(name, one);
  }
  return headers;
}

function passedOn(headers: Headers): Headers {
  const passed = new Headers(headers);
  for (const name of ofConnection) passed.delete(name);
  return passed;
}
