import type { Check } from '../../../shared/check.ts';
import { isRecord } from '../../../shared/record.ts';

/** How a stored value is read back. */
export type Reader<T> = {
  /** What can be used of it; nothing when it can't be read at all. */
  read(stored: unknown): T | undefined;
  /** Whether all of it can be used. */
  isWhole(stored: unknown): boolean;
};

/** A list with all entries that can be read. One that has no such entry counts as none. */
export function readStoredList<T>(isItem: Check<T>, fallback: readonly T[]): Reader<readonly T[]> {
  return {
    read(stored) {
      if (!Array.isArray(stored)) return undefined;
      const entries = stored.every(isItem) ? stored : stored.filter(isItem);
      return entries.length > 0 ? entries : fallback;
    },
    isWhole: (stored) => Array.isArray(stored) && stored.every(isItem),
  };
}

/** A record over its defaults: an older one lacks what came later. */
export function readStoredObject<T extends object>(isValue: Check<T>, fallback: T): Reader<T> {
  const overlaid = (stored: unknown): T | undefined => {
    const value: unknown = isRecord(stored) ? { ...fallback, ...stored } : undefined;
    return isValue(value) ? value : undefined;
  };
  return { read: overlaid, isWhole: (stored) => overlaid(stored) !== undefined };
}
