/*
 * Runs the origin server for real, between an HTTP/2 client over TLS and a small HTTP server that
 * plays the service. A request goes from `ask` through the shared session to the origin server, on
 * to `handleAppRequest`, and over `serviceConnection` to the entry of `answers` for its path; the
 * reply comes back the same way. Nearly all tests share one session, so a test that blocked it
 * would also show in those after it. The test of a missing service opens a server and session of
 * its own.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import {
  type ClientHttp2Session,
  connect,
  constants,
  type IncomingHttpHeaders,
  type OutgoingHttpHeaders,
} from 'node:http2';
import type { AddressInfo } from 'node:net';
import { generate } from 'selfsigned';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { offlineWorkerPath } from '../shared/offline-worker.ts';
import { handleAppRequest } from './app-request.ts';
import { ORIGIN } from './asset-router.ts';
import { type OriginServer, openOriginServer } from './origin-server.ts';
import { serviceConnection } from './service-connection.ts';

const own = { 'sec-fetch-site': 'same-origin' };
const megabyte = Buffer.alloc(2 ** 20);

/** Stands for the service; each path is one way in which it answers. */
const answers: Record<string, (request: IncomingMessage, response: ServerResponse) => void> = {
  '/api/echo': (request, response) => {
    // Tells what arrived at the service, which may differ from what the page sent. A header that
    // is absent drops out of the JSON.
    const { origin, cookie, host } = request.headers;
    response.setHeader('Set-Cookie', ['a=1', 'b=2']);
    response.end(JSON.stringify({ method: request.method, origin, cookie, host }));
  },
  '/api/move': (_, response) => response.writeHead(302, { Location: '/elsewhere' }).end(),
  '/api/helpers/encoder': (_, response) => response.end('{}'),
  '/api/nothing': (_, response) => response.writeHead(204).end(),
  '/api/part': (request, response) =>
    response.writeHead(206, { 'Content-Range': 'bytes 1-2/9' }).end(request.headers.range),
  '/api/video': (_, response) => response.end(Buffer.alloc(2 ** 20)),
  '/api/refuse': (_, response) => response.writeHead(401).end(),
  '/api/nonsense': (_, response) => response.writeHead(999).end('x'),
  '/api/break': (_, response) => {
    // The first piece sends the status and headers too, so the break comes in the middle of an
    // answer that has already begun.
    response.write('half');
    setTimeout(() => response.destroy(), 20);
  },
  // Answers each piece as it arrives: a body that is held back never gets to its end.
  '/api/upload': (request, response) => {
    request.on('data', (piece: Buffer) => response.write(`${piece.length},`));
    request.on('end', () => response.end('end'));
  },
};

let service: Server;
let server: OriginServer;
let session: ClientHttp2Session;
let tls: { readonly private: string; readonly cert: string };

beforeAll(async () => {
  // The whole address is the key, query included. One that isn't in the table gets no answer, and
  // its request would hang.
  service = createServer((request, response) => answers[request.url ?? '']?.(request, response));
  // Port 0 lets the system pick a free one. The service must be listening before `open` is called,
  // which needs the real port, and the certificate must exist by then too.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  tls = await generate([{ name: 'commonName', value: new URL(ORIGIN).host }]);
  server = await open((service.address() as AddressInfo).port);
  session = dial(server.port);
});
afterAll(async () => {
  session.destroy();
  await server.close();
  service.closeAllConnections();
  service.close();
});

const open = (servicePort: number) =>
  openOriginServer({
    port: 0,
    key: tls.private,
    cert: tls.cert,
    // The folder doesn't exist, so addresses of installed files end in a 404 here, while `/api/`
    // paths aren't installed files and go on to the service.
    answer: (request) =>
      handleAppRequest(request, { ui: '/nowhere', service: serviceConnection({ port: servicePort }) }),
    takeSocket: (_, socket) => socket.destroy(),
  });

/** `session` speaks HTTP/2 as pages do; each call is one exchange. */
const dial = (port: number) =>
  connect(`https://127.0.0.1:${port}`, { rejectUnauthorized: false, maxSessionMemory: 1000 });

type Reply = { readonly status: number; readonly headers: IncomingHttpHeaders; readonly body: string };

/**
 * Given headers come after the defaults and replace them, which is how a test sets another
 * `:authority`. Without a body the request ends at once. An error after the response has begun
 * still rejects, because the promise resolves only at the end of the body.
 */
function ask(path: string, headers: OutgoingHttpHeaders = {}, body?: Buffer, to = session): Promise<Reply> {
  const { host } = new URL(ORIGIN);
  const stream = to.request({ ':path': path, ':authority': host, ...headers }, { endStream: !body });
  return new Promise((resolve, reject) => {
    let text = '';
    stream.on('error', reject);
    stream.on('response', (received) => {
      stream.on('data', (part) => {
        text += part;
      });
      stream.on('end', () => resolve({ status: Number(received[':status']), headers: received, body: text }));
    });
    if (body) stream.end(body);
  });
}

test('what a page asks reaches the service, and its cookies, parts and redirects come back', async () => {
  // No `origin` is sent here, yet the service must see the app's own.
  const echo = await ask('/api/echo', { ...own, ':method': 'POST', cookie: 'session=9' }, Buffer.from('{}'));
  const { host } = new URL(ORIGIN);
  expect(JSON.parse(echo.body)).toEqual({ method: 'POST', origin: ORIGIN, cookie: 'session=9', host });
  expect(echo.headers['set-cookie']).toEqual(['a=1', 'b=2']);
  // The service sends back the `Range` it received as its body, so this also proves that the
  // header was passed on.
  expect(await ask('/api/part', { range: 'bytes=1-2' })).toMatchObject({ status: 206, body: 'bytes=1-2' });
  // The redirect has to reach the page unfollowed: the service has no answer for `/elsewhere`.
  expect(await ask('/api/move')).toMatchObject({ status: 302, headers: { location: '/elsewhere' } });
  expect(await ask('/api/nothing')).toMatchObject({ status: 204, body: '' });
  // Only for the person who runs this program, as this test does.
  expect(await ask('/api/helpers/encoder')).toMatchObject({ status: 200 });
});

// Each case fails for one reason. `/%61pi/echo` reads `/api/echo` once decoded, so the encoding
// must not hide it. `/%zz` is refused even with the header of the app's own pages.
test.each([
  ['another origin', '/api/echo', { 'sec-fetch-site': 'cross-site' }],
  ['a forged origin', '/api/echo', { ...own, origin: 'https://example.org' }],
  ['a program that says nothing', '/api/echo', {}],
  ['an encoded path', '/%61pi/echo', { 'sec-fetch-site': 'cross-site' }],
  ['a path that nobody can read', '/%zz', own],
])('a change asked by %s is refused', async (_, path, headers) => {
  // More than a connection takes unread: what comes after must still be answered.
  const refusal = await ask(path, { ...headers, ':method': 'POST' }, megabyte);
  expect([refusal.status, refusal.body]).toEqual([403, '{"error":"Same-origin request required."}']);
  // A GET from another site still passes, as only changes are refused. It uses the same session,
  // so it also shows that the unread megabyte didn't block it.
  expect((await ask('/api/echo', { 'sec-fetch-site': 'cross-site' })).status).toBe(200);
});

test('an upload flows through', async () => {
  const { host } = new URL(ORIGIN);
  // `ask` won't do here, since it sends its body in one go. The second piece is written only after
  // the answer to the first, so a body held back until its end would leave this test waiting.
  const stream = session.request({ ':path': '/api/upload', ':authority': host, ':method': 'POST', ...own });
  const heard = () => new Promise((resolve) => stream.once('data', (part) => resolve(String(part))));
  stream.write('abc');
  expect(await heard()).toBe('3,');
  stream.write('de');
  expect(await heard()).toBe('2,');
  stream.end();
  expect(await heard()).toBe('end');
});

test('somebody may step through a video for long', async () => {
  // Each step drops an answer of 1 MiB once its headers are there, 200 MiB in all. If dropped
  // streams kept their share of the session, the last request would suffer.
  for (let step = 0; step < 200; step++) {
    const stream = session.request({ ':path': '/api/video', ':authority': new URL(ORIGIN).host });
    await new Promise((resolve) => stream.once('response', resolve));
    stream.close(constants.NGHTTP2_CANCEL);
  }
  expect((await ask('/api/nothing')).status).toBe(204);
});

test('a service may answer before it has read what it was sent', async () => {
  // All 40 start before the first is awaited, so 8,000,000 bytes that the service never reads
  // compete for one session.
  const asked = Array.from({ length: 40 }, () =>
    ask('/api/refuse', { ...own, ':method': 'POST' }, Buffer.alloc(200_000)),
  );
  for (const { status } of await Promise.all(asked)) expect(status).toBe(401);
});

test('a service that is gone, breaks off or talks nonsense is a failed connection', async () => {
  // The status is out already when the service breaks off, so only a failed stream can tell the
  // page that the body is incomplete.
  await expect(ask('/api/break')).rejects.toThrow();
  await expect(ask('/api/nonsense')).rejects.toThrow();
  // Nothing is expected to listen on port 1, so connecting to this service fails.
  const lonely = await open(1);
  const other = dial(lonely.port);
  await expect(ask('/api/accounts', {}, undefined, other)).rejects.toThrow();
  // What is installed is there all the same, and the browser's offline worker never is.
  expect(await ask('/', {}, undefined, other)).toMatchObject({ status: 404, body: 'Bundled file unavailable' });
  expect((await ask(offlineWorkerPath, {}, undefined, other)).body).toBe('Desktop uses installed assets');
  other.destroy();
  await lonely.close();
});

test('another name gets nothing', async () => {
  // The connection is the same as before; only the name asked for differs. 421 is HTTP's status
  // for a request sent to the wrong server.
  expect((await ask('/', { ':authority': 'example.org' })).status).toBe(421);
});
