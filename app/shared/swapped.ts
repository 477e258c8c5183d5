/** With the entry at `index` and its neighbour changed over. */
export function swapped<T>(entries: readonly T[], index: number, step: -1 | 1): readonly T[] {
  const [one, other] = [entries[index], entries[index + step]];
  return one && other ? entries.with(index, other).with(index + step, one) : entries;
}
