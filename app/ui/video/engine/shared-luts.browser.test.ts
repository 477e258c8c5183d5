/*
 * Runs the shared LUT functions in a browser with its real database, and with small functions in
 * place of `fetch`. Two LUT files are built once with true hashes and sizes; each test then
 * chooses what the network answers. A refused file must leave nothing stored, while an accepted
 * one must load later without a network.
 */
import { deleteDB } from 'idb';
import { beforeEach, expect, test } from 'vitest';
import { sha256Hex } from '../../shell/engine/bytes.ts';
import type { SharedLutItem } from '../model/shared-lut.ts';
import { OFFLINE_LUTS_NAME, storeOfflineLut } from './offline-luts.ts';
import { checkSharedLutUpdates, downloadSharedLuts, listAllLuts, loadSharedLut } from './shared-luts.ts';

// The offline store outlives a test, and a LUT left in it would be found by the next.
beforeEach(() => deleteDB(OFFLINE_LUTS_NAME));

/** With a letter in its comment that is no UTF-8. */
async function published(name: string) {
  // A cube of size 2 has 2 × 2 × 2 = 8 entries, hence eight lines.
  const text = `# ${name} café\nLUT_3D_SIZE 2\n${'0 0.5 1\n'.repeat(8)}`;
  // One byte for each letter: é becomes 0xE9 alone, where a `TextEncoder` would write two valid
  // bytes.
  const bytes = Uint8Array.from(text, (letter) => letter.charCodeAt(0));
  const sha256 = await sha256Hex(bytes);
  const url = `/shared-luts/${sha256}.cube`;
  const item: SharedLutItem = { id: sha256, name, collection: '', sha256, url, size: bytes.length, cubeSize: 2 };
  return { item, bytes };
}

const [warm, cool] = [await published('Warm'), await published('Cool')];
const offline: typeof fetch = () => Promise.reject(new TypeError('Failed to fetch'));
const answering = (bytes: Uint8Array<ArrayBuffer>) => async () => new Response(bytes);

test('a LUT that was used once works offline', async () => {
  await expect(loadSharedLut(offline, warm.item)).rejects.toThrow('Connect to the internet');
  const lut = await loadSharedLut(answering(warm.bytes), warm.item);
  expect(lut).toMatchObject({ name: 'Warm', size: 2 });
  expect(await listAllLuts(offline)).toEqual([warm.item]);
  expect(await loadSharedLut(offline, warm.item)).toEqual(lut);
});

test('a damaged file is told once, and fetched again with the next choice', async () => {
  // Both files have the same length, so the hash alone tells them apart.
  await storeOfflineLut({ item: warm.item, bytes: cool.bytes });
  await expect(loadSharedLut(answering(warm.bytes), warm.item)).rejects.toThrow('Offline LUT is damaged');
  expect(await loadSharedLut(answering(warm.bytes), warm.item)).toMatchObject({ name: 'Warm' });
});

// The hash is right for the 33 row, so it fails only after parsing. The longer file is stopped
// while it is read.
test.each([
  ['another file', cool.bytes, {}, 'LUT verification failed'],
  ['a longer file', Uint8Array.of(...warm.bytes, 10), {}, 'File exceeds size limit'],
  ['another size of cube', warm.bytes, { cubeSize: 33 }, 'LUT size differs from catalog'],
  ['an address elsewhere', warm.bytes, { url: '/api/accounts' }, 'Invalid shared LUT'],
])('%s is refused, and not kept', async (_, bytes, change, sentence) => {
  await expect(loadSharedLut(answering(bytes), { ...warm.item, ...change })).rejects.toThrow(sentence);
  expect(await listAllLuts(offline)).toEqual([]);
});

test('a download that fails keeps what came before it, and offers the rest again', async () => {
  // Both LUTs get Warm's bytes, so Warm passes and Cool fails its hash.
  const service: typeof fetch = async (url) =>
    url === '/api/shared-library' ? Response.json({ luts: [warm.item, cool.item] }) : new Response(warm.bytes);
  const fresh = await checkSharedLutUpdates(service);
  await expect(downloadSharedLuts(service, fresh, () => {})).rejects.toThrow('LUT download verification failed');
  expect(await checkSharedLutUpdates(service)).toEqual([cool.item]);
});
