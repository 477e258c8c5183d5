/*
 * Tests uploads from the request down to the folder on disk: who may list, read and delete them,
 * how they are served, and that a refused or broken upload leaves nothing behind. `upload` sends a
 * whole form at once, while `beginUpload` leaves one open so that a test can disturb it midway.
 * `left` looks at the folder and at the account's list together, as a failure could leave a trace
 * in either.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { UserAsset } from '../../../app/ui/program/model/live-background.ts';
import type { ServiceOptions } from '../app.ts';
import { openService, type TestBrowser } from '../testing/service.ts';

const PATH = '/api/user-assets';
const GB = 2 ** 30;
const account = { action: 'create', email: 'ruth@example.org', name: 'Ruth', password: 'Sunday-2026' };

async function open(options: Partial<ServiceOptions> = {}, device?: string) {
  // A fixed amount of free space keeps the results independent of the disk the tests run on.
  const service = await openService({ freeBytes: () => 100 * GB, ...options });
  const ruth = service.browser(device);
  await ruth.post('/api/accounts', account);
  const files = () => readdirSync(join(service.data, 'uploads'));
  const left = async () => [...files(), ...((await ruth.get(PATH)).body.assets as unknown[])];
  return { ...service, ruth, files, left };
}

async function upload(browser: TestBrowser, name: string, content = '0123456789', field = 'file') {
  const body = new FormData();
  // The declared type is text/html for each file, so a correct type in the answer must come from
  // the name's ending.
  body.set(field, new File([content], name, { type: 'text/html' }));
  const response = await browser.fetch(PATH, { method: 'POST', body });
  const { asset }: { asset: UserAsset } = await response.json();
  return { status: response.status, asset };
}

/** A film whose sender goes on only when the test says so. */
function beginUpload(browser: TestBrowser, signal?: AbortSignal) {
  const { readable: body, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const writer = writable.getWriter();
  // Not awaited, because a write may wait for its reader. Once the request is broken off writes
  // fail, which is expected here.
  const send = (part: string) => void writer.write(Buffer.from(part)).catch(() => {});
  const headers = { 'Content-Type': 'multipart/form-data; boundary=edge' };
  const sent = { method: 'POST', body, headers, signal, duplex: 'half' };
  // A request that fails without an answer counts as 0, so an aborted one can be compared like the
  // others.
  const status = browser.fetch(PATH, sent).then(
    (response) => response.status,
    () => 0,
  );
  // Opens the file's part but sends no closing boundary, so the form is still incomplete.
  send(`--edge\r\nContent-Disposition: form-data; name="file"; filename="Film.mp4"\r\n\r\n${'f'.repeat(100_000)}`);
  return { status, send, end: () => void writer.close().catch(() => {}) };
}

test('uploads outlast a restart, newest first, and anybody who knows an address reads parts of it', async () => {
  const { ruth, browser, restart, data, files } = await open();
  const { asset: first } = await upload(ruth, 'Grüße.MP4');
  const { asset: second } = await upload(ruth, 'Grüße.MP4');
  expect(first).toMatchObject({ name: 'Grüße.MP4', size: 10, contentType: 'video/mp4' });
  // Looks like the remainder of an upload cut short by a crash. Two files are left after the
  // restart, so it was cleared away.
  writeFileSync(join(data, 'uploads', 'crashed.mp4.part'), '');
  await restart();
  // The test's clock isn't turned between the two uploads, and still the second has to come first.
  expect((await ruth.get(PATH)).body.assets).toEqual([second, first]);
  expect(files()).toHaveLength(2);
  // Both ends of a range count, so bytes 2 to 4 of '0123456789' are '234'. This browser has no
  // account.
  const part = await browser('192.168.1.9').fetch(first.url, { headers: { Range: 'bytes=2-4' } });
  expect([part.status, await part.text()]).toEqual([206, '234']);
});

test('a file is served as what its ending says, and runs no script', async () => {
  const { ruth } = await open();
  const { asset } = await upload(ruth, '../../logo.svg', '<svg><script/></svg>');
  // The stored name is made of 32 hex digits and the ending; the folders in the sent name are
  // gone.
  expect(asset.url).toMatch(/^\/uploads\/[0-9a-f]{32}\.svg$/);
  expect(Object.fromEntries((await ruth.fetch(asset.url)).headers)).toMatchObject({
    'content-type': 'image/svg+xml',
    'content-security-policy': 'sandbox',
    'x-content-type-options': 'nosniff',
  });
  // The address of an upload has to match the pattern of 32 hex digits and an ending, so this one
  // reaches no file.
  expect((await ruth.fetch('/uploads/..%2Fservice.db')).status).toBe(404);
});

test('only its own account lists and deletes an upload', async () => {
  const { ruth, browser, files, left } = await open();
  const [naomi, stranger] = [browser(), browser()];
  await naomi.post('/api/accounts', { ...account, email: 'naomi@example.org' });
  const { asset } = await upload(ruth, 'Logo.png');
  const remove = async (who: TestBrowser) => (await who.fetch(`${PATH}?key=${asset.key}`, { method: 'DELETE' })).status;
  expect((await naomi.get(PATH)).body.assets).toEqual([]);
  expect((await upload(stranger, 'Logo.png')).status).toBe(401);
  // The entries are evaluated in order, so the folder is read after both attempts. Somebody else's
  // upload is answered with 404, as if it didn't exist, and a missing account with 401.
  expect([await remove(naomi), await remove(stranger), files()]).toEqual([404, 401, [asset.key]]);
  expect([await remove(ruth), await left()]).toEqual([200, []]);
});

/**
 * `free` is the number of bytes the disk claims to have. With GB + 5 free, the ten bytes of the
 * default content would leave less than a gigabyte.
 */
type Case = { readonly status: number; readonly content?: string; readonly field?: string; readonly free?: number };

test.each<[string, string, Case]>([
  ['a page', 'index.html', { status: 415 }],
  ['another field', 'Logo.png', { field: 'picture', status: 400 }],
  ['an empty file', 'Logo.png', { content: '', status: 400 }],
  ['what would leave less than a gigabyte', 'Logo.png', { free: GB + 5, status: 507 }],
])('%s is refused', async (_, name, { content, field, free = 100 * GB, status }) => {
  const { ruth, left } = await open({ freeBytes: () => free });
  expect((await upload(ruth, name, content, field)).status).toBe(status);
  expect(await left()).toEqual([]);
});

test.each(['the sender leaves', 'the form has no end', 'the disk fills'] as const)(
  'nothing stays when %s',
  async (how) => {
    let free = 100 * GB;
    const { ruth, files, left } = await open({ freeBytes: () => free });
    const sender = new AbortController();
    const { status, send, end } = beginUpload(ruth, sender.signal);
    // Waits until the file has been begun on disk; otherwise there would be nothing to clean up
    // and the test would prove little.
    await expect.poll(files).toHaveLength(1);
    if (how === 'the sender leaves') sender.abort();
    if (how === 'the disk fills') {
      // Lowered before the rest is sent. That rest completes the form, so the lack of space is the
      // only reason left to refuse it.
      free = GB;
      send(`${'f'.repeat(20 * 2 ** 20)}\r\n--edge--\r\n`);
    }
    // For the form without an end this closes the body before its last boundary. After an abort it
    // has no effect.
    end();
    expect(await status).not.toBe(200);
    // Polled, as the clean-up may finish after the answer.
    await expect.poll(left).toEqual([]);
  },
);

test('a console on another device goes on working while it sends a long film', async () => {
  const { ruth, files } = await open({}, '192.168.1.9');
  // Delivers the first boundary and then nothing more, without ever closing.
  const body = new ReadableStream({ start: (film) => film.enqueue(Buffer.from('--edge\r\n')) });
  const headers = { 'Content-Type': 'multipart/form-data; boundary=edge', 'Content-Length': String(GB) };
  const long = { method: 'POST', body, headers, duplex: 'half' };
  // Never awaited, since it gets no end. It must be standing while the next request from the same
  // device is made.
  void ruth.fetch(PATH, long);
  expect((await ruth.post('/api/youtube/oauth/disconnect', {}, { 'Content-Length': '2' })).status).toBe(200);
  // No part with a file has begun, so nothing has been written yet.
  expect(files()).toEqual([]);
});
