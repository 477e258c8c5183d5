import { asRecord } from '../../../shared/record.ts';
import type { GlobalSnapshot } from '../model/global-snapshot.ts';
import { isNumbers, keyOf, type List, type ListName, withLists } from '../model/list-name.ts';
import { sha256Hex } from './bytes.ts';

// Sixty snapshots of a church hold the same two thousand songs and the same LUT. In the store and in project files each
// long list stands once, in parts, and snapshots name them. A part is a run of entries, so that a library which has
// grown by a song shares all others with the one before.

/** The JSON text of some entries of a list, by its SHA-256. One that names others comes after them. */
export type Parts = ReadonlyMap<string, PartBytes>;
export type PartBytes = Uint8Array<ArrayBuffer>;
export type PartReader = (sha256: string) => Promise<PartBytes>;

/** As the store and files hold it. */
export type DividedSnapshot = { readonly snapshot: GlobalSnapshot; readonly parts: Parts };

export const lengthOfParts = (parts: Parts): number =>
  [...parts.values()].reduce((length, bytes) => length + bytes.length, 0);

/** In characters of JSON text, about. A shorter list isn't worth a name. */
const LONG = 64 * 1024;
const SHORTEST_PART = 64 * 1024;
/** Written or read in one go, so this is what the page may stand still for. */
const LONGEST_PART = 256 * 1024;
const NUMBER_LENGTH = 9;
const NUMBERS_EACH = LONGEST_PART / 16;
/** One entry in so many may end a part: wherever a song was added, the parts after it are cut as before. */
const CUT_EACH = 16;

// Values are never changed in place: what was found out about a list holds as long as it.
const lengths = new WeakMap<List, number>();
const divided = new WeakMap<List, Promise<{ readonly name: ListName; readonly parts: Parts }>>();
/** A name gives the same list each time: what is on screen then stays as it is. */
const lists = new Map<string, WeakRef<List>>();
const forgotten = new FinalizationRegistry<string>((key) => {
  if (!lists.get(key)?.deref()) lists.delete(key);
});

function noteList(name: ListName, list: List): void {
  // Of two with the same content, the newer one is likely to be dropped for the one that is on screen.
  if (lists.get(keyOf(name))?.deref()) return;
  lists.set(keyOf(name), new WeakRef(list));
  forgotten.register(list, keyOf(name));
}

function lengthOf(value: unknown): number {
  // As in JSON, a member that is undefined counts as absent: a list is cut in the same places after it was in a file.
  if (value === undefined) return 0;
  if (typeof value === 'string') return value.length + 3;
  if (typeof value !== 'object' || value === null) return NUMBER_LENGTH;
  if (!Array.isArray(value)) {
    return Object.entries(value).reduce(
      (length, [key, member]) => length + (member === undefined ? 0 : key.length + 4) + lengthOf(member),
      2,
    );
  }
  const known = lengths.get(value);
  if (known !== undefined) return known;
  const list: List = value;
  const length = isNumbers(list)
    ? list.length * NUMBER_LENGTH
    : list.reduce<number>((sum, entry) => sum + lengthOf(entry), 2);
  lengths.set(list, length);
  return length;
}

const isLong = (value: unknown): boolean => lengthOf(value) >= LONG;

/** One at a time: the page goes on between two of them. */
function* runsOf(list: List): Generator<List> {
  if (isNumbers(list)) {
    for (let at = 0; at < list.length; at += NUMBERS_EACH) yield list.slice(at, at + NUMBERS_EACH);
    return;
  }
  let [start, length] = [0, 0];
  for (const [index, entry] of list.entries()) {
    const more = lengthOf(entry);
    length += more;
    if (length < SHORTEST_PART || (length < LONGEST_PART && more % CUT_EACH !== 0)) continue;
    yield list.slice(start, index + 1);
    [start, length] = [index + 1, 0];
  }
  if (start < list.length) yield list.slice(start);
}

/** The value with a name in place of each long list, whose parts are added to the others. */
async function divide(value: unknown, parts: Map<string, PartBytes>): Promise<unknown> {
  if (!isLong(value) || typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) {
    const dividing = divided.get(value) ?? divideList(value);
    divided.set(value, dividing);
    const { name, parts: own } = await dividing;
    for (const [sha256, bytes] of own) parts.set(sha256, bytes);
    return name;
  }
  const members: [string, unknown][] = [];
  for (const [key, member] of Object.entries(value)) members.push([key, await divide(member, parts)]);
  return Object.fromEntries(members);
}

async function divideList(list: List): Promise<{ readonly name: ListName; readonly parts: Parts }> {
  const parts = new Map<string, PartBytes>();
  let entries = list;
  if (!isNumbers(list) && list.some(isLong)) {
    const shorter: unknown[] = [];
    for (const entry of list) shorter.push(await divide(entry, parts));
    entries = shorter;
  }
  const listParts: string[] = [];
  for (const run of runsOf(entries)) {
    // Keys and the picture go first. A digest alone gives them no chance.
    await globalThis.scheduler?.yield?.();
    const bytes = new TextEncoder().encode(JSON.stringify(run));
    const sha256 = await sha256Hex(bytes);
    parts.set(sha256, bytes);
    listParts.push(sha256);
  }
  const name = { listParts };
  noteList(name, list);
  return { name, parts };
}

export async function dividedSnapshot(snapshot: GlobalSnapshot): Promise<DividedSnapshot> {
  const parts = new Map<string, PartBytes>();
  // Another device of the building opens the console without a certificate, and has no digests.
  if (snapshot.parts || !crypto.subtle) return { snapshot, parts };
  const sections = asRecord(await divide(snapshot.sections, parts));
  return { snapshot: parts.size > 0 ? { ...snapshot, sections, parts: [...parts.keys()] } : snapshot, parts };
}

/** As areas know it. Of its parts, only those are read whose lists nobody holds any more. */
export async function wholeSnapshot(snapshot: GlobalSnapshot, readPart: PartReader): Promise<GlobalSnapshot> {
  const { parts: named, ...rest } = snapshot;
  return named ? { ...rest, sections: asRecord(await join(snapshot.sections, readPart)) } : snapshot;
}

async function join(value: unknown, readPart: PartReader): Promise<unknown> {
  const names: ListName[] = [];
  withLists(value, (name) => {
    names.push(name);
    return [];
  });
  const found = new Map<string, List>();
  for (const name of names) {
    const key = keyOf(name);
    found.set(key, found.get(key) ?? lists.get(key)?.deref() ?? (await readList(name, readPart)));
  }
  return withLists(value, (name) => found.get(keyOf(name)) ?? []);
}

async function readList(name: ListName, readPart: PartReader): Promise<List> {
  const runs: List[] = [];
  for (const sha256 of name.listParts) {
    const run = await join(JSON.parse(new TextDecoder().decode(await readPart(sha256))), readPart);
    runs.push(Array.isArray(run) ? run : []);
    // Keys and the picture go first.
    await globalThis.scheduler?.yield?.();
  }
  // Unlike `flat`, it copies numbers as a block.
  const list = ([] as unknown[]).concat(...runs);
  noteList(name, list);
  return list;
}
