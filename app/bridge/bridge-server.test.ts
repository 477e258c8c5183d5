/*
 * Runs a BridgeServer behind a real HTTP server on the loopback address and talks to it through ws
 * sockets. Before each test a fresh memory platform opens a console window and an output window,
 * and the tests connect with the secret of one of them. Each then asks by name and compares the
 * answer, the text of the refusal, or the hang-up. What a window may ask depends on its kind and
 * on the address it shows at that moment, so several tests move a window while its socket stays
 * open.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { ORIGIN } from '../origin/asset-router.ts';
import { createMemoryPlatform, type MemoryPlatform, type MemoryWindow } from '../platform/memory.ts';
import { BRIDGE_PATH } from '../shared/bridge.ts';
import { type BridgeMessage, MessageReader, toFrames } from '../shared/bridge-message.ts';
import { Refusal } from '../shared/refusal.ts';
import { FLOATING_CONSOLE } from '../shared/window-rule.ts';
import { KnownWindows } from '../windows/window-rules.ts';
import { BridgeServer, type Handlers } from './bridge-server.ts';

const frame = new Uint8Array([0, 255, 7]);
/**
 * Each handler stands for one outcome: a plain value, a refusal, an error thrown at once, a value
 * that can't be written out, and bytes. Requests left out, such as cameraVideo, show what happens
 * without a handler.
 */
const handlers: Handlers = {
  status: () => 'ready',
  outputs: () => Promise.reject(new Refusal('Invalid output action')),
  openDiagnostics: () => (undefined as unknown as () => string)(),
  // The handler itself succeeds. Writing the BigInt out fails afterwards, within the same try, so
  // the page still gets a failure instead of waiting for an answer.
  projectFiles: () => ({ size: 10n }),
  webLink: (request) => ({ request, frame }),
};

let platform: MemoryPlatform;
let main: MemoryWindow;
let output: MemoryWindow;
let server: Server;
beforeEach(async () => {
  platform = createMemoryPlatform();
  platform.setWindowRule(() => ({ allow: true }));
  const known = new KnownWindows(platform);
  // Has to be in place before the output opens below, or the bridge wouldn't know that window.
  platform.onChildCreated((child, request) => known.add(child, request));
  main = await platform.openMainWindow({ width: 1440, height: 960, title: 'Console' });
  await main.load(`${ORIGIN}/`);
  output = platform.opens(main, `${ORIGIN}/?output=program`) as MemoryWindow;
  const bridge = new BridgeServer({ platform, known, handlers });
  server = createServer().on('upgrade', (...request) => bridge.take(...request));
  // Port 0 lets the system pick a free one, which connect reads back from the server.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterEach(() => {
  server.closeAllConnections();
  server.close();
});

/** Connects as a page does. Each call asks and gives the answer, `closed` when the host hung up. */
async function connect(secret: string, origin = ORIGIN) {
  const { port } = server.address() as AddressInfo;
  const socket = new WebSocket(`ws://127.0.0.1:${port}${BRIDGE_PATH}`, { origin });
  const send = (message: BridgeMessage) => toFrames(message).forEach((part) => void socket.send(part));
  // Resolves on both events and never rejects, so a hang-up can be raced against an answer.
  // Without the error listener, a refused handshake would throw.
  const closed = new Promise<'closed'>((resolve) => {
    socket.on('close', () => resolve('closed'));
    socket.on('error', () => resolve('closed'));
  });
  socket.binaryType = 'arraybuffer';
  if ((await Promise.race([closed, new Promise((resolve) => socket.on('open', resolve))])) === 'closed') {
    return () => closed;
  }
  // Gets no answer. The ask may follow at once, since the host reads messages in order and knows
  // the window before it comes to the next one.
  send({ kind: 'push', name: 'secret', value: secret });
  return (name: string, value?: unknown) => {
    // Each call adds its own reader and listener, and every ask has id 1. Calls on one connection
    // must therefore be awaited one after the other.
    const reader = new MessageReader();
    const answer = new Promise((resolve) => {
      socket.on('message', (data, isBinary) => {
        const message = reader.read(isBinary ? (data as ArrayBuffer) : String(data));
        if (message) resolve(message.kind === 'failure' ? `${message.name}: ${message.message}` : message);
      });
    });
    send({ kind: 'ask', id: 1, name, value });
    return Promise.race([closed, answer]);
  };
}

test('the console asks, and gets pictures as they are', async () => {
  const ask = await connect(main.secret);
  expect(await ask('status')).toEqual({ kind: 'answer', id: 1, value: 'ready' });
  const next = await connect(main.secret);
  const value = { request: { url: 'a' }, frame };
  expect(await next('webLink', { url: 'a' })).toEqual({ kind: 'answer', id: 1, value });
});

test('a handler that throws answers one failure and ends nothing', async () => {
  const noise = vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await (await connect(main.secret))('outputs')).toBe('Refusal: Invalid output action');
  // A refusal is an expected outcome and isn't logged. The two TypeErrors that follow are, which
  // makes the count of 2.
  expect(noise).not.toHaveBeenCalled();
  expect(await (await connect(main.secret))('openDiagnostics')).toMatch(/^TypeError: /);
  expect(await (await connect(main.secret))('projectFiles')).toMatch(/^TypeError: .*BigInt/);
  expect(noise).toHaveBeenCalledTimes(2);
  noise.mockRestore();
  // No text, and nothing that can become one.
  expect(await (await connect(main.secret))(JSON.parse('{"toString":1}'))).toBe('Refusal: Unavailable');
  expect(await (await connect(main.secret))('status')).toMatchObject({ value: 'ready' });
});

test('outputs may ask for pictures only', async () => {
  expect(await (await connect(output.secret))('webLink')).toMatchObject({ kind: 'answer' });
  expect(await (await connect(output.secret))('status')).toBe('Refusal: Unavailable');
  // Refused for want of a handler, with the text that the rule for this name carries.
  expect(await (await connect(output.secret))('cameraVideo')).toBe('Refusal: Network video unavailable.');
});

test('a second console asks like the main one, as long as it shows the console', async () => {
  const floating = platform.opens(main, `${ORIGIN}/`, FLOATING_CONSOLE) as MemoryWindow;
  const ask = await connect(floating.secret);
  expect(await ask('status')).toMatchObject({ value: 'ready' });
  await floating.load('https://example.org/');
  // Same socket, same secret: only the address has changed since the first ask.
  expect(await ask('status')).toBe('Refusal: Unavailable');
});

test('a window that went elsewhere is refused on the socket that it still has', async () => {
  const [asMain, asOutput] = [await connect(main.secret), await connect(output.secret)];
  await main.load('https://example.org/');
  // Still our own origin, but not an address of an output, so being known as one isn't enough.
  await output.load(`${ORIGIN}/admin`);
  expect(await asMain('status')).toBe('Refusal: Unavailable');
  expect(await asOutput('webLink')).toBe('Refusal: Web Link is unavailable');
});

test('strangers are hung up on', async () => {
  // The handshake succeeds here, and the socket ends when the secret matches no window. Below, the
  // secret is right but the origin isn't, so the connection ends before any handshake.
  expect(await (await connect('guess'))('status')).toBe('closed');
  expect(await (await connect(main.secret, 'https://example.org'))('status')).toBe('closed');
});
