import type { LibraryItem } from './library-item.ts';
import { ALL_FOLDERS, type LibraryState } from './library-state.ts';

type Words = Readonly<Record<'name' | 'detail' | 'folder' | 'all', string>>;

/** As people type them: "holy holy holy" is "Holy, Holy, Holy!". */
export const asTyped = (text: string): string => text.toLowerCase().replace(/[,.;:!?'"’‘“”()]/g, '');

/** Thousands of songs are put into it once, not for every letter typed. */
const lowered = new WeakMap<LibraryItem, Words>();

function wordsOf(item: LibraryItem): Words {
  let words = lowered.get(item);
  if (!words) {
    const [name, detail, folder] = [asTyped(item.name), asTyped(item.detail), asTyped(item.folder ?? '')];
    words = { name, detail, folder, all: [name, detail, folder, asTyped(item.content)].join(' ') };
    lowered.set(item, words);
  }
  return words;
}

const queryOf = (search: string): string => asTyped(search).trim();

/** Only songs are searched: the field stands beside them alone. */
export function visibleLibraryItems(
  items: readonly LibraryItem[],
  { type, folder, search }: Pick<LibraryState, 'type' | 'folder' | 'search'>,
): readonly LibraryItem[] {
  const query = type === 'song' ? queryOf(search) : '';
  return items.filter(
    (item) =>
      item.type === type && (folder === ALL_FOLDERS || item.folder === folder) && wordsOf(item).all.includes(query),
  );
}

/** From 100 for the very name down to 20 for words of the text; 0 for no match. */
export function librarySearchScore(item: LibraryItem, search: string): number {
  const query = queryOf(search);
  if (!query) return 0;
  const { name, detail, folder, all } = wordsOf(item);
  if (name === query) return 100;
  if (name.startsWith(query)) return 80;
  if (name.includes(query)) return 60;
  if (detail.includes(query) || folder.includes(query)) return 40;
  return all.includes(query, name.length + detail.length + folder.length + 3) ? 20 : 0;
}

const { compare } = new Intl.Collator();

/** The eight best songs, from every folder. */
export function songSuggestions(items: readonly LibraryItem[], search: string): readonly LibraryItem[] {
  return items
    .map((item) => ({ item, score: item.type === 'song' ? librarySearchScore(item, search) : 0 }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || compare(a.item.name, b.item.name))
    .slice(0, 8)
    .map(({ item }) => item);
}
