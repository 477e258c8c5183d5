import { type Check, isListOf, readAs, readEach } from '../../../shared/check.ts';
import { isRecord } from '../../../shared/record.ts';

/** How a stored value is read back. */
export type Reader<T> = {
  /** What can be used of it; nothing when it can't be read at all. */
  read(stored: unknown): T | undefined;
  /** Whether all of it can be used. */
  isWhole(stored: unknown): boolean;
};

/** A value that counts only as a whole. */
export const readStored = <T>(isValue: Check<T>): Reader<T> => ({
  read: (stored) => readAs(isValue, stored),
  isWhole: (stored) => readAs(isValue, stored) !== undefined,
});

/** A list with all entries that can be read. One that has no such entry counts as none. */
export function readStoredList<T>(isItem: Check<T>, fallback: readonly T[]): Reader<readonly T[]> {
  const isList = isListOf(isItem);
  return {
    read(stored) {
      if (!Array.isArray(stored)) return undefined;
      const entries = readAs(isList, stored) ?? readEach(isItem, stored);
      return entries.length > 0 ? entries : fallback;
    },
    isWhole: (stored) => readAs(isList, stored) !== undefined,
  };
}

/** A record over its defaults. */
export function readStoredObject<T extends object>(isValue: Check<T>, fallback: T): Reader<T> {
  const overlaid = (stored: unknown): T | undefined =>
    isRecord(stored) ? readAs(isValue, { ...fallback, ...stored }) : undefined;
  return { read: overlaid, isWhole: (stored) => overlaid(stored) !== undefined };
}
