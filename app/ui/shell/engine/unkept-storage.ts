import { createMemoryStore } from './memory-storage.ts';
import type { KeyValueStore } from './storage.ts';

const NOTHING_KEPT = 'The browser keeps nothing on this computer';

/** Stands in where the browser keeps nothing for anybody: the console works, and knows it. */
export function createUnkeptStore(): KeyValueStore {
  const values = createMemoryStore();
  return {
    ...values,
    async set(key, value) {
      await values.set(key, value);
      throw new Error(NOTHING_KEPT);
    },
    async replace(key, _, value, { atOnce } = {}) {
      if (atOnce) await values.set(key, value);
      throw new Error(NOTHING_KEPT);
    },
  };
}
