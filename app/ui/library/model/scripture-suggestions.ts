import { bibleBooks } from '../../../shared/bible-books.ts';
import { clamp } from '../../../shared/clamp.ts';
import {
  normaliseReference,
  parseScriptureReference,
  spellingsOf,
  writeReference,
} from '../../../shared/scripture-reference.ts';
import { versesIn } from '../../../shared/verse-counts.ts';

const wellKnown = ['John 3:16', 'Psalm 23:1', 'Romans 8:28', 'Matthew 6:33', 'Philippians 4:13'];
const likelyVerses = [1, 2, 3, 5, 10, 16];

/** What a half-typed reference may become: books, then verses of the chapter. At most six. */
export function scriptureSuggestions(text: string): readonly string[] {
  const typed = /^(.+?)(?: (\d{1,3}))?(?::(\d{0,3}))?$/.exec(normaliseReference(text).toLowerCase());
  if (!typed) return wellKnown;
  const [, query = '', chapter, verse] = typed;
  const books = bibleBooks.filter((book) => spellingsOf(book).some((spelling) => spelling.includes(query)));
  if (!chapter) return books.slice(0, 6).map((book) => writeReference({ book, chapter: 1 }));
  // Enter may add the first of these: "eph 2:8" is not in Zephaniah, "is 53:5" not in Genesis, "ez 37" not in Ezra, and
  // "jud 4" not in Jude, which has one chapter.
  const spelled = books.filter((one) => spellingsOf(one).includes(query));
  const begun = books.filter((one) => spellingsOf(one).some((spelling) => spelling.startsWith(query)));
  const likely = [...spelled, ...begun];
  const book = likely.find((one) => one.chapters >= Number(chapter)) ?? likely[0] ?? books[0];
  if (!book) return [];
  const verses = verse === undefined ? likelyVerses : [0, 1, 2, 3, 4, 5].map((n) => Math.max(1, Number(verse)) + n);
  const within = clamp(Number(chapter), 1, book.chapters);
  return verses
    .filter((startVerse) => startVerse <= versesIn(book, within))
    .map((startVerse) => writeReference({ book, chapter: within, startVerse }));
}

/** What Enter adds: the reference that was typed, also a whole chapter; else the first that it may become. */
export function meantReference(text: string): string {
  const [first] = scriptureSuggestions(text);
  const typed = parseScriptureReference(text);
  // "jud 4" can be read as Jude, which has no such chapter.
  const isMeant = typed && (!first || parseScriptureReference(first)?.book === typed.book);
  return isMeant ? writeReference(typed) : (first ?? text);
}
