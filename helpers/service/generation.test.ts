/*
 * Checks picture generation from the request to the saved upload, with a local HTTP server in the
 * provider's place. That server records what it is asked, so the tests can tell what was sent and
 * that a refused request never reached it.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { expect, onTestFinished, test } from 'vitest';
import type { UserAsset } from '../../app/ui/program/model/live-background.ts';
import { openService } from './testing/service.ts';

const png = Buffer.from('89504e470d0a1a0a0102', 'hex');
const painted = { data: [{ b64_json: png.toString('base64') }] };
/**
 * The spaces around the prompt must be trimmed, and the email must not travel on to the provider.
 */
const wish = { prompt: ' Gold / dust ', style: 'soft haze', kind: 'background', size: '1536x1024', email: 'x@y.org' };

type Options = { status?: number; answer?: object; key?: string; device?: string };

/** A signed-in console, and a double of the provider. */
async function open({ status = 200, answer = painted, key = 'sk-secret', device }: Options = {}) {
  const asked: unknown[] = [];
  const double = createServer(async (request, response) => {
    asked.push([request.url, request.headers.authorization, await json(request)]);
    response.writeHead(status).end(JSON.stringify(answer));
  });
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  await once(double.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void double.close());
  const address = `http://127.0.0.1:${(double.address() as AddressInfo).port}/v1`;
  // The free space is made up, so the check for room doesn't depend on the disk of the computer
  // that runs the tests.
  const { browser } = await openService({ provider: { key, address, model: 'painter' }, freeBytes: () => 2 ** 40 });
  const ruth = browser(device);
  await ruth.post('/api/accounts', { action: 'create', email: 'ruth@example.org', name: 'R', password: 'Sunday-2026' });
  return { ruth, browser, asked, saved: async () => (await ruth.get('/api/user-assets')).body.assets };
}

test('a picture becomes an upload of whoever is signed in', async () => {
  const { ruth, browser, asked, saved } = await open();
  expect((await browser().post('/api/ai-generate', wish)).status).toBe(401);
  const asset = (await ruth.post('/api/ai-generate', wish)).body.asset as UserAsset;
  // Prompt, style and the words for the kind arrive as one text, with blank lines between them.
  const prompt = expect.stringMatching(/^Gold \/ dust\s+soft haze\s+.*background/);
  // Exactly one entry: the signed-out attempt before it must not have been passed on.
  expect(asked).toEqual([
    ['/v1/images/generations', 'Bearer sk-secret', { model: 'painter', prompt, size: '1536x1024', n: 1 }],
  ]);
  expect(await saved()).toEqual([asset]);
  expect(Buffer.from(await (await ruth.fetch(asset.url)).arrayBuffer())).toEqual(png);
});

// An error's own message is handed on with the key masked. The last case answers 200, but its
// bytes are no picture, so the status alone proves nothing.
test.each([
  [400, { error: { message: 'That prompt is not allowed.' } }, 'That prompt is not allowed.'],
  [401, { error: { message: 'Wrong key: sk-secret' } }, 'Wrong key: [key]'],
  [200, { data: [{ b64_json: btoa('<html>') }] }, 'The AI provider sent no picture.'],
])('the provider’s answer %i without a picture saves nothing', async (status, answer, error) => {
  const { ruth, saved } = await open({ status, answer });
  expect(await ruth.post('/api/ai-generate', wish)).toMatchObject({ status: 502, body: { error } });
  expect(await saved()).toEqual([]);
});

// Each case spoils one thing in a request that would otherwise succeed, so the status belongs to
// that check.
test.each([
  ['without a key', { key: '' }, {}, 503],
  ['from another device', { device: '192.168.1.9' }, {}, 403],
  ['for a video', {}, { kind: 'video' }, 400],
  ['in an unknown size', {}, { size: '9000x9000' }, 400],
])('nothing is spent %s', async (_, options, fields, status) => {
  const { ruth, asked } = await open(options);
  expect((await ruth.post('/api/ai-generate', { ...wish, ...fields })).status).toBe(status);
  // Refusing isn't enough: the checks must come before the call that costs money.
  expect(asked).toEqual([]);
});
