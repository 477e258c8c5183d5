import { type BibleBook, bibleBooks } from './bible-books.ts';
import { clamp } from './clamp.ts';

export type ScriptureReference = {
  readonly book: BibleBook;
  readonly chapter: number;
  /** Absent: the whole chapter. Only a text knows whether there is such a verse. */
  readonly startVerse?: number;
  readonly endVerse?: number;
};

export type Verse = { readonly verse: number; readonly text: string };

export const normaliseReference = (text: string): string => text.trim().replace(/\s+/g, ' ');

/** Every way to write a book, in lower case. */
export const spellingsOf = (book: BibleBook): readonly string[] => [book.name.toLowerCase(), ...book.aliases];

/** Longest first: "Judges" begins like Jude's "jud". */
const spellings = bibleBooks
  .flatMap((book) => spellingsOf(book).map((spelling) => ({ book, spelling })))
  .sort((a, b) => b.spelling.length - a.spelling.length);

/** The book that a text begins with, and what follows its name. */
export function recogniseBook(text: string): { readonly book: BibleBook; readonly rest: string } | undefined {
  const typed = normaliseReference(text).toLowerCase();
  const found = spellings.find(({ spelling }) => typed.startsWith(spelling));
  return found && { book: found.book, rest: typed.slice(found.spelling.length) };
}

/** Reads `John 3`, `jn3:16` and `Rom 8:28-30`. */
export function parseScriptureReference(text: string): ScriptureReference | undefined {
  const named = recogniseBook(text);
  const numbers = named && /^ ?(\d{1,3})(?::(\d{1,3})(?:-(\d{1,3}))?)?$/.exec(named.rest);
  if (!numbers) return undefined;
  const [, chapter, start, end] = numbers;
  const whole = { book: named.book, chapter: clamp(Number(chapter), 1, named.book.chapters) };
  if (!start) return whole;
  const startVerse = Math.max(1, Number(start));
  return { ...whole, startVerse, ...(end && { endVerse: Math.max(startVerse, Number(end)) }) };
}

export function writeReference({ book, chapter, startVerse, endVerse }: ScriptureReference): string {
  if (startVerse === undefined) return `${book.name} ${chapter}`;
  return `${book.name} ${chapter}:${startVerse}${endVerse && endVerse !== startVerse ? `-${endVerse}` : ''}`;
}

/** Those of a chapter's verses that the reference means. */
export function versesOf({ startVerse, endVerse }: ScriptureReference, chapter: readonly Verse[]): readonly Verse[] {
  if (startVerse === undefined) return chapter;
  return chapter.filter(({ verse }) => verse >= startVerse && verse <= (endVerse ?? startVerse));
}
