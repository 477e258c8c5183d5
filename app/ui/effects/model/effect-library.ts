/*
 * Files effects and plugins under a fixed list of categories, and searches and orders them for
 * display. Filtering first settles the category of each item, then searches, then keeps what the
 * filter allows and groups it by category. Apart from that, a category can be guessed from a
 * plugin's name, by the first pattern that matches.
 */
import { isOneOf } from '../../../shared/check.ts';

/**
 * The order counts: an entry's index is its rank when items are sorted.
 */
export const effectCategoryOrder = [
  'Instruments',
  'EQ',
  'Compressors',
  'Dynamics',
  'Reverb',
  'Delay',
  'Modulation',
  'Color & distortion',
  'Stereo',
  'Filters',
  'Pitch',
  'Other',
] as const;

export type EffectCategory = (typeof effectCategoryOrder)[number];
export type EffectLibraryFilter = 'All' | 'VST3 Instruments' | EffectCategory;

/** Something that can be put on a strip. */
export type EffectLibraryItem = {
  readonly id: string;
  readonly name: string;
  readonly source: 'Corvellan' | 'VST3';
  readonly vendor?: string;
  readonly description?: string;
  /**
   * Free text, as it may come from outside the list above; filtering turns an unlisted one into
   * 'Other'.
   */
  readonly category?: string;
  /**
   * Outweighs the category: an instrument marked 'EQ' is filed under 'Instruments'.
   */
  readonly instrument?: boolean;
  /** Listed, though it can't be added here. */
  readonly disabled?: boolean;
};

/** The first that matches holds. */
const signs: readonly (readonly [EffectCategory, RegExp])[] = [
  ['EQ', /\b(eq|equali[sz]er|parametric)\b|pro[- ]?q/],
  ['Pitch', /vocal.?tune|pitch/],
  ['Compressors', /compress|\bcomp\b|pro[- ]?c/],
  ['Dynamics', /\bgate\b|denoise|noise reduction|expander|de-?ess|limiter|maximizer|dynamics/],
  ['Reverb', /reverb|\bverb\b|room|hall|plate/],
  ['Delay', /delay|echo|ping.pong/],
  ['Modulation', /chorus|flang|phas|tremolo|vibrato|rotary|modulat/],
  ['Color & distortion', /excit|saturat|distort|overdrive|bitcrush|tape/],
  ['Stereo', /stereo|width|pan|imager/],
  ['Filters', /filter|wah/],
];

/** A guess from its name. */
export const categorizePlugin = (name: string): EffectCategory =>
  signs.find(([, sign]) => sign.test(name.toLowerCase()))?.[0] ?? 'Other';

const known = (category: unknown): EffectCategory => (isOneOf(effectCategoryOrder)(category) ? category : 'Other');
const placeOf = ({ category }: EffectLibraryItem): number => effectCategoryOrder.indexOf(known(category));

/** Those that hold every word. The program's own come first, and among equals a name that begins as it was typed. */
export function searchEffectLibrary<Item extends EffectLibraryItem>(
  items: readonly Item[],
  query: string,
): readonly Item[] {
  const typed = query.trim().toLowerCase();
  // An empty query gives one empty word, which every text contains, so nothing is left out. Every
  // name begins with it too, so that rule then decides nothing.
  const words = typed.split(/\s+/);
  const isPlugin = ({ source }: EffectLibraryItem) => Number(source === 'VST3');
  const begins = ({ name }: EffectLibraryItem) => Number(name.toLowerCase().startsWith(typed));
  return items
    .filter(({ name, vendor, category, source, description }) => {
      // Joined into one text so that each word may be found in a different field. An absent field
      // joins as an empty string.
      const text = [name, vendor, category, source, description].join(' ').toLowerCase();
      return words.every((word) => text.includes(word));
    })
    .sort(
      (one, other) =>
        isPlugin(one) - isPlugin(other) ||
        begins(other) - begins(one) ||
        placeOf(one) - placeOf(other) ||
        one.name.localeCompare(other.name),
    );
}

/** As the library shows them: category by category. */
export function filterEffectLibrary<Item extends EffectLibraryItem>(
  items: readonly Item[],
  query: string,
  filter: EffectLibraryFilter = 'All',
): readonly Item[] {
  // Done before the search, which reads the category as well: typing “instruments” finds them,
  // whatever category they came with.
  const filed = items.map((item) => ({ ...item, category: item.instrument ? 'Instruments' : known(item.category) }));
  const passes = ({ category, source }: EffectLibraryItem) =>
    filter === 'VST3 Instruments'
      ? category === 'Instruments' && source === 'VST3'
      : filter === 'All' || category === filter;
  // Sorting is stable, so within a category the order of the search remains: the program's own
  // first, then names that begin as typed.
  return searchEffectLibrary(filed, query)
    .filter(passes)
    .sort((one, other) => placeOf(one) - placeOf(other));
}
