import { isRecordOf, isText, isTextLike, isTextUpTo, isWholeWithin } from '../../../shared/check.ts';
import { LARGEST_LUT_FILE } from './cube-file.ts';

/** A LUT of the catalogue: one that came with the program, or one that the service has published. */
export type SharedLutItem = {
  /** The file's SHA-256, with a suffix where several entries share one file. */
  readonly id: string;
  readonly name: string;
  readonly collection: string;
  readonly sha256: string;
  readonly url: string;
  /** Bytes. */
  readonly size: number;
  readonly cubeSize: number;
};

/** A longer list from the service is refused whole. */
export const MOST_OFFERED_LUTS = 2000;

const hasItemFields = isRecordOf<SharedLutItem>({
  id: isTextLike(/^[0-9a-f]{64}(-[0-9a-f]{8})?$/),
  name: isTextUpTo(160),
  collection: isTextUpTo(100),
  sha256: isTextLike(/^[0-9a-f]{64}$/),
  url: isText,
  size: isWholeWithin(1, LARGEST_LUT_FILE),
  cubeSize: isWholeWithin(2, 65),
});

export const isValidSharedLutItem = (value: unknown): value is SharedLutItem =>
  hasItemFields(value) && value.name !== '' && value.url === `/shared-luts/${value.sha256}.cube`;

/** One whose file has changed under a known id counts as new. */
export function notHeld(offered: readonly SharedLutItem[], held: readonly SharedLutItem[]): readonly SharedLutItem[] {
  return offered.filter(({ id, sha256 }) => !held.some((one) => one.id === id && one.sha256 === sha256));
}

/** Those that the search finds, by collection. */
export function lutsByCollection(
  items: readonly SharedLutItem[],
  search: string,
): ReadonlyMap<string, SharedLutItem[]> {
  const groups = new Map<string, SharedLutItem[]>();
  for (const item of items) {
    const isFound = `${item.name} ${item.collection}`.toLowerCase().includes(search.toLowerCase());
    if (isFound) groups.set(item.collection, [...(groups.get(item.collection) ?? []), item]);
  }
  return groups;
}
