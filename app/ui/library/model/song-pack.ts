import type { LibraryItem, NewLibraryItem } from './library-item.ts';
import type { LibraryState } from './library-state.ts';
import { filledLines } from './text.ts';

/** Song titles that can be included with one click. Their lyrics are the operator's to add. */
export type SongPack = {
  readonly id: string;
  readonly name: string;
  readonly folder: string;
  readonly description: string;
  /** Where the titles were gathered. */
  readonly sourceNote: string;
  /** What somebody should know before it is included. */
  readonly caution?: string;
  readonly items: readonly NewLibraryItem[];
};

/** Stands in an entry until the operator completes it. */
export const NO_LYRICS_YET =
  '[Verse 1]\nLyrics are not bundled yet. Add licensed lyrics, import an approved song file, or double-click to edit this catalog entry.';

export function catalogSongEntry(name: string, detail: string, folder: string): NewLibraryItem {
  const license = 'Catalog only - lyrics not bundled';
  return { name, type: 'song', detail, source: detail, folder, license, content: NO_LYRICS_YET };
}

/** An entry for each line of a number and a title. */
export function parseHymnList(text: string, folder: string, detail: string): readonly NewLibraryItem[] {
  return filledLines(text).flatMap((line) => {
    const [, number, title] = /^(\d+)\s+(.+)$/.exec(line) ?? [];
    return title ? catalogSongEntry(`${number}. ${title}`, detail, folder) : [];
  });
}

export function expandContentPack({ id, folder, items }: SongPack): readonly LibraryItem[] {
  return items.map((item, index) => ({ folder, ...item, id: `${id}-${index + 1}`, packId: id }));
}

export function isIncluded({ id }: SongPack, { installedPackIds, items }: LibraryState): boolean {
  return installedPackIds.includes(id) || items.some(({ packId }) => packId === id);
}
