/** The categories of a catalogue for a `Choice`, each with what it holds. */
export const counted = (categories: readonly { readonly category: string; readonly count: number }[]) =>
  categories.map(({ category, count }) => [category, `${category} / ${count}`] as const);
