/*
 * Runs the media store on a temporary folder, from complete uploads and their life after a restart
 * to wrong contents, refused announcements and parts out of order. `open` gives each test its own
 * folder and store, and `upload` prepares one file with functions for single requests or the whole
 * sequence. At the end the store is closed before the folder goes, since open uploads hold file
 * handles.
 */
import { createHash, randomUUID } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { RemoteMedia } from './remote-media.ts';

const ORIGIN = 'https://service.example';
/**
 * Pads to 40 bytes, the size `upload` announces by default. In latin1 each character is one byte,
 * so `\xff` stays 0xff.
 */
const bytesOf = (head: string) => Buffer.from(head.padEnd(40, '.'), 'latin1');
const png = bytesOf('\x89PNG\r\n\x1a\n');

function open() {
  const folder = mkdtempSync(join(tmpdir(), 'phone-media-'));
  const store = new RemoteMedia(folder, ORIGIN);
  onTestFinished(() => store.close().then(() => rmSync(folder, { recursive: true })));
  function upload(fields = {}) {
    const file = { id: randomUUID(), name: 'a/b:c?.png', contentType: 'image/png', size: 40, ...fields };
    const ask = (op: string, more = {}) => store.handle({ op, id: file.id, file, ...more });
    // All three requests are issued without waiting for each other; the store's queue keeps them
    // in order.
    const send = (bytes: Uint8Array) =>
      Promise.all([ask('begin'), ask('part', { part: 0, bytes }), ask('finish')]).then(([, , reply]) => reply);
    return { id: file.id, ask, send };
  }
  return { folder, store, upload };
}

test('a file that is whole is served and listed, also by the next host, until it is removed', async () => {
  const { folder, upload } = open();
  const { id, ask, send } = upload();
  const url = `${ORIGIN}/remote-media/${id}.png`;
  const asset = {
    key: `remote:${id}`,
    name: 'a_b_c_.png',
    url,
    sha256: createHash('sha256').update(png).digest('hex'),
  };
  expect(await send(png)).toMatchObject({ asset });
  // Beginning a file that is already stored returns its asset and opens no upload.
  expect(await ask('begin')).toMatchObject({ asset });

  // A second store on the same folder shares no memory with the first, so it can only know what
  // lies on disk.
  const next = new RemoteMedia(folder, ORIGIN);
  expect(await next.handle({ op: 'list' })).toMatchObject({ assets: [asset] });
  expect(readFileSync((await next.fileForUrl(`${url}?again`)) ?? '')).toEqual(png);
  // A wrong extension, another origin, and 36 dashes, which fit the address pattern but are no ID.
  for (const other of [url.replace('.png', '.jpg'), url.replace('service', 'other'), url.replace(id, '-'.repeat(36))]) {
    expect(await next.fileForUrl(other)).toBeUndefined();
  }
  await ask('remove');
  expect(readdirSync(folder)).toEqual([]);
  await expect(ask('remove')).rejects.toThrow('Upload not found');
});

test.each([
  ['image/jpeg', '\xff\xd8\xff'],
  ['image/gif', 'GIF89a'],
  ['image/webp', 'RIFF\n\0\0\0WEBP'],
  ['image/avif', '\0\0\0\nftypmif1avif'],
  ['video/mp4', '\0\0\0\nftypisom'],
  ['video/quicktime', '\0\0\0\nftypqt'],
  ['video/webm', '\x1a\x45\xdf\xa3'],
])('a PNG that calls itself %s leaves no file; a true one is taken', async (contentType, head) => {
  const { folder, upload } = open();
  const { ask, send } = upload({ contentType });
  await expect(send(png)).rejects.toThrow('Uploaded file signature is invalid');
  // The refused `finish` leaves the upload open and its partial file in place; it is `abort` that
  // empties the folder.
  await ask('abort');
  expect(readdirSync(folder)).toEqual([]);
  expect(await send(bytesOf(head))).toHaveProperty('asset');
});

test.each([
  [{ id: '../../etc/passwd' }, 'Invalid upload ID'],
  [{ size: 15 }, 'Invalid uploaded file'],
  [{ size: 100 * 2 ** 20 + 1 }, 'Invalid uploaded file'],
  [{ contentType: 'image/svg+xml' }, 'Invalid uploaded file'],
])('%o is not begun', (fields, refusal) => expect(open().upload(fields).ask('begin')).rejects.toThrow(refusal));

test('parts come in order and within the size; two uploads are open at most, and none after the page has gone', async () => {
  const { folder, store, upload } = open();
  const [first, second, third] = [upload(), upload(), upload()];
  await expect(first.ask('finish')).rejects.toThrow('Upload is not open');
  // The repeated `begin` replaces the first upload under its own ID, so two places are taken, not
  // three.
  for (const { ask } of [first, second, first]) await ask('begin');
  await expect(third.ask('begin')).rejects.toThrow('Wait for another upload to finish');
  await expect(first.ask('part', { part: 0, bytes: [1] })).rejects.toThrow('Invalid upload bytes');
  // Out of order, empty, and one byte more than the 40 announced.
  for (const [part, length] of [
    [1, 8],
    [0, 0],
    [0, 41],
  ] as const) {
    await expect(first.ask('part', { part, bytes: new Uint8Array(length) })).rejects.toThrow('Invalid upload part');
  }
  await expect(first.ask('finish')).rejects.toThrow('Upload is incomplete');
  await store.close();
  expect(readdirSync(folder)).toEqual([]);
  // Succeeds only because closing has given the places back.
  expect(await third.send(png)).toHaveProperty('asset');
});
