import { type BibleBook, bibleBooks } from '../../../shared/bible-books.ts';
import { clamp } from '../../../shared/clamp.ts';
import { recogniseBook } from '../../../shared/scripture-reference.ts';

export type VersePosition = { readonly book: BibleBook; readonly chapter: number; readonly verse: number };

/** Where a step sets out: forward from a range's last verse, backward from its first. A title may say more. */
export function parseVersePosition(text: string, direction: 1 | -1): VersePosition | undefined {
  const named = recogniseBook(text);
  const numbers = named && /(\d{1,3})(?::(\d{1,3})((?:(?:-|, ?)\d{1,3}(?::\d{1,3})?)*))?/.exec(named.rest);
  if (!numbers) return undefined;
  let [, chapter, verse = '1', further = ''] = numbers;
  // A reading may end in another chapter, as `3:35-4:2` does.
  for (const place of direction > 0 ? further.matchAll(/(?:(\d+):)?(\d+)/g) : []) {
    [, chapter = chapter, verse = verse] = place;
  }
  return {
    book: named.book,
    chapter: clamp(Number(chapter), 1, named.book.chapters),
    verse: Math.max(1, Number(verse)),
  };
}

type Chapter = Pick<VersePosition, 'book' | 'chapter'>;

/** The chapter after or before; behind Revelation comes Genesis again. */
export function neighbouringChapter({ book, chapter }: Chapter, direction: 1 | -1): Chapter {
  const next = chapter + direction;
  if (next >= 1 && next <= book.chapters) return { book, chapter: next };
  const other = bibleBooks.at((bibleBooks.indexOf(book) + direction) % bibleBooks.length) ?? book;
  return { book: other, chapter: direction > 0 ? 1 : other.chapters };
}
