import { sameContent } from '../../../shared/keep.ts';
import { isRecord } from '../../../shared/record.ts';

/** The same was changed on both sides. */
export class Clash extends Error {}

/**
 * An earlier value with what has changed since: each member of a record for itself, and each entry of a list that has kept
 * its ids.
 */
export function withChange<T>(earlier: T, before: T, after: T): T {
  if (sameContent(before, after)) return earlier;
  if (sameContent(earlier, before)) return after;
  if (isList(earlier) && isList(before) && isList(after)) return withEntriesChanged(earlier, before, after) as T;
  if (!isRecord(earlier) || !isRecord(before) || !isRecord(after)) throw new Clash();
  const names = new Set([...Object.keys(earlier), ...Object.keys(after)]);
  return Object.fromEntries(
    [...names].map((name) => [name, withChange(earlier[name], before[name], after[name])]),
  ) as T;
}

type List = readonly { readonly id: string }[];

const isList = (value: unknown): value is List =>
  Array.isArray(value) && value.every((one) => isRecord(one) && typeof one.id === 'string');

function withEntriesChanged(earlier: List, before: List, after: List): List {
  const places = new Map(before.map(({ id }, place) => [id, place]));
  if (before.length !== after.length || after.some(({ id }, place) => places.get(id) !== place)) throw new Clash();
  return earlier.map((entry) => {
    const place = places.get(entry.id) ?? -1;
    const [was, is] = [before[place], after[place]];
    return was && is ? withChange(entry, was, is) : entry;
  });
}
