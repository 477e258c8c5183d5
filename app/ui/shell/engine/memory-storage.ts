/*
 * Keeps values in a map and follows the store's rules for replacing, but tells nobody of changes.
 */
import { sameContent } from '../../../shared/keep.ts';
import type { KeyValueStore } from './storage.ts';

/** The store's twin without a disk: for tests, and for outputs whose browser keeps nothing. */
export function createMemoryStore(kept: Readonly<Record<string, unknown>> = {}): KeyValueStore {
  const values = new Map(Object.entries(kept));
  return {
    keys: () => [...values.keys()],
    get: (key) => values.get(key),
    set: async (key, value) => void values.set(key, value),
    async replace(key, expected, value, { aside } = {}) {
      // Comes before the comparison with `expected`: saving the same text again succeeds and
      // leaves the copy set aside earlier untouched.
      if (values.get(key) === value) return true;
      if (!sameContent(values.get(key), expected)) return false;
      if (aside !== undefined && expected !== undefined) values.set(aside, expected);
      values.set(key, value);
      return true;
    },
    delete: async (key) => void values.delete(key),
    onChange: () => () => {},
    close: () => {},
  };
}
