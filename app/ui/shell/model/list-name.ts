import { isListOf, isSha256 } from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';

export const PART_MISSING = 'A part of the snapshot is missing';

/** Stands in place of a long list: the SHA-256 of each part, which is the JSON text of some of its entries. */
export type ListName = { readonly listParts: readonly string[] };

export type List = readonly unknown[];

/** Of all lists of a file together. A small file could name one list in another, over and over. */
const MOST_ENTRIES = 20_000_000;

export const keyOf = ({ listParts }: ListName): string => listParts.join();

const isListName = (value: unknown): value is ListName => isRecord(value) && isListOf(isSha256)(value.listParts);

/**
 * By its first entry: the table of a LUT has near a million, and is asked about often. Nothing in such a list is looked
 * at, neither for a name nor for what could stand apart.
 */
export const isNumbers = (list: List): boolean => typeof list[0] === 'number';

/** Copies only what holds a name. */
export function withLists(value: unknown, listOf: (name: ListName) => List): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (isListName(value)) return listOf(value);
  if (Array.isArray(value)) {
    if (isNumbers(value)) return value;
    const entries = value.map((entry) => withLists(entry, listOf));
    return entries.some((entry, index) => entry !== value[index]) ? entries : value;
  }
  const members = Object.entries(value).map(([key, member]) => [key, withLists(member, listOf)] as const);
  return members.some(([key, member]) => member !== Reflect.get(value, key)) ? Object.fromEntries(members) : value;
}

/** What a file holds, with its lists in place of their names. A part can only name those that stand before it. */
export function withListsOf(parts: unknown, document: unknown): unknown {
  const runs = new Map<string, List>();
  const known = new Map<string, List>();
  let entries = 0;
  const listOf = (name: ListName): List => {
    let list = known.get(keyOf(name));
    if (!list) {
      const found = name.listParts.map((sha256) => runs.get(sha256));
      entries += found.reduce((count, run) => count + (run?.length ?? Number.POSITIVE_INFINITY), 0);
      if (entries > MOST_ENTRIES) throw new Refusal(PART_MISSING);
      list = ([] as unknown[]).concat(...found.map((run = []) => run));
      known.set(keyOf(name), list);
    }
    return list;
  };
  for (const [sha256, run] of Object.entries(asRecord(parts))) {
    const whole = withLists(run, listOf);
    if (Array.isArray(whole)) runs.set(sha256, whole);
  }
  return withLists(document, listOf);
}
