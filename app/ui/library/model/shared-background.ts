import type { SharedBackground } from '../../../shared/background-pack.ts';

/** The items of a collection, or of `All`, whose name holds the words. */
export function foundBackgrounds(
  backgrounds: readonly SharedBackground[],
  collection: string,
  words: string,
): readonly SharedBackground[] {
  const wanted = words.toLowerCase();
  return backgrounds.filter(
    (item) => (collection === 'All' || item.collection === collection) && item.name.toLowerCase().includes(wanted),
  );
}
