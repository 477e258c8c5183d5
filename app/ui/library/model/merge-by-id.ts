/** Both lists; of two entries with one id the second list's, in the place of the first's. */
export function mergeById<T extends { readonly id: string }>(first: readonly T[], second: readonly T[]): readonly T[] {
  return [...new Map([...first, ...second].map((entry) => [entry.id, entry])).values()];
}
