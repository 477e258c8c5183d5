// The lists of a show hold records with an id.
type Entry = { readonly id: string };

export const changeEntry = <T extends Entry>(entries: readonly T[], id: string, change: Partial<T>): T[] =>
  entries.map((entry) => (entry.id === id ? { ...entry, ...change } : entry));

export const withoutEntry = <T extends Entry>(entries: readonly T[], id: string): T[] =>
  entries.filter((entry) => entry.id !== id);

/** With the entry at `index` and its neighbour changed over. */
export function swapped<T>(entries: readonly T[], index: number, step: -1 | 1): readonly T[] {
  const [one, other] = [entries[index], entries[index + step]];
  return one && other ? entries.with(index, other).with(index + step, one) : entries;
}
