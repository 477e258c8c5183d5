// The lists of a show hold records with an id.
type Entry = { readonly id: string };

export const changeEntry = <T extends Entry>(entries: readonly T[], id: string, change: Partial<T>): T[] =>
  entries.map((entry) => (entry.id === id ? { ...entry, ...change } : entry));

export const withoutEntry = <T extends Entry>(entries: readonly T[], id: string): T[] =>
  entries.filter((entry) => entry.id !== id);
