import { isListOf } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { askService } from '../../shell/engine/ask-service.ts';
import { readBodyWithLimit, sha256Hex } from '../../shell/engine/bytes.ts';
import type { Lut3D } from '../model/lut.ts';
import { isValidSharedLutItem, MOST_OFFERED_LUTS, notHeld, type SharedLutItem } from '../model/shared-lut.ts';
import { parseCubeLutInWorker } from './lut-parser.ts';
import { dropOfflineLutFile, listOfflineLutCatalog, readOfflineLutFile, storeOfflineLut } from './offline-luts.ts';

type Fetch = typeof globalThis.fetch;
type Bytes = Uint8Array<ArrayBuffer>;

/** On the window, when the set of downloaded LUTs has changed. */
export const LUTS_UPDATED = 'corvellan-luts-updated';

/** Those that came with the program and those that were downloaded, by name. */
export async function listAllLuts(fetch: Fetch): Promise<readonly SharedLutItem[]> {
  const [{ body }, downloaded] = await Promise.all([
    askService(fetch, '/shared-luts/catalog.json'),
    listOfflineLutCatalog().catch(() => []),
  ]);
  const builtInSharedLuts = isListOf(isValidSharedLutItem)(body?.items) ? body.items : [];
  const byId = new Map([...builtInSharedLuts, ...downloaded].map((item) => [item.id, item]));
  return [...byId.values()].sort((a, b) => a.name.localeCompare(b.name));
}

/** From this computer if it was used before; else it is fetched, checked, and kept for the next time. */
export async function loadSharedLut(fetch: Fetch, item: SharedLutItem): Promise<Lut3D> {
  refuseUnless(isValidSharedLutItem(item), 'Invalid shared LUT');
  const stored = await readOfflineLutFile(item.id).catch(() => undefined);
  if (stored && asRecord(stored.item).sha256 === item.sha256) {
    if (await isFileOf(item, stored.bytes)) return parse(item, stored.bytes);
    await dropOfflineLutFile(item.id);
    throw new Refusal('Offline LUT is damaged. Download it again.');
  }
  const bytes = await download(fetch, item, 'LUT unavailable. Connect to the internet and retry.');
  refuseUnless(await isFileOf(item, bytes), 'LUT verification failed; current look retained');
  const lut = await parse(item, bytes);
  // It works all the same, and is fetched again the next time.
  await storeOfflineLut({ item, bytes }).catch(() => {});
  return lut;
}

/** What the service offers and this computer doesn't hold. */
export async function checkSharedLutUpdates(fetch: Fetch): Promise<readonly SharedLutItem[]> {
  const { ok, body } = await askService(fetch, '/api/shared-library');
  refuseUnless(ok, 'Could not check for new LUTs. Installed LUTs remain available.');
  const offered = body?.luts;
  refuseUnless(
    isListOf(isValidSharedLutItem)(offered) && offered.length <= MOST_OFFERED_LUTS,
    'Invalid LUT update catalog',
  );
  return offered.length === 0 ? [] : notHeld(offered, await listAllLuts(fetch));
}

/** One after the other. The first failure ends it; what was stored before stays. */
export async function downloadSharedLuts(
  fetch: Fetch,
  items: readonly SharedLutItem[],
  progress: (done: number, total: number) => void,
): Promise<void> {
  for (const [index, item] of items.entries()) {
    refuseUnless(isValidSharedLutItem(item), 'Invalid shared LUT');
    const bytes = await download(fetch, item, 'A LUT download was unavailable');
    refuseUnless(await isFileOf(item, bytes), 'LUT download verification failed');
    await parse(item, bytes);
    await storeOfflineLut({ item, bytes });
    progress(index + 1, items.length);
  }
  window.dispatchEvent(new Event(LUTS_UPDATED));
}

async function download(fetch: Fetch, { url, size }: SharedLutItem, unavailable: string): Promise<Bytes> {
  // It is kept in a store of its own, and needn't fill the browser's cache too.
  const response = await fetch(url, { redirect: 'error', cache: 'no-store' }).catch(() => undefined);
  if (!response?.ok) throw new Refusal(unavailable);
  return readBodyWithLimit(response, size);
}

const isFileOf = async ({ size, sha256 }: SharedLutItem, bytes: Bytes): Promise<boolean> =>
  bytes.length === size && (await sha256Hex(bytes)) === sha256;

/** Leniently: many a file has a letter of another encoding in a comment. */
async function parse({ name, cubeSize }: SharedLutItem, bytes: Bytes): Promise<Lut3D> {
  const lut = await parseCubeLutInWorker(new TextDecoder().decode(bytes), name);
  refuseUnless(lut.size === cubeSize, 'LUT size differs from catalog');
  return lut;
}
