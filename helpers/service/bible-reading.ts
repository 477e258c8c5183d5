import { type BibleBook, bibleBooks, usfmBookCodes } from '../../app/shared/bible-books.ts';
import { normaliseReference, spellingsOf } from '../../app/shared/scripture-reference.ts';

/** Without a verse: the whole chapter. */
export type Place = { readonly chapter: number; readonly verse?: number };
export type Span = { readonly from: Place; readonly to: Place };

/** What is read from one book. Only a text knows whether it has these chapters and verses. */
export type Reading = { readonly book: BibleBook; readonly spans: readonly Span[] };

/** Reads a reference as orders of service print it: `Matt. 5.3–12`, `II Kings 2`, `Jn 3:35-4:2`, `Ps 23:1,4`, `Jude 24`. */
export function parseReading(text: string): Reading | undefined {
  const [, name = '', numbers = ''] = /^(\d?\D+)(\d.*)$/.exec(normaliseReference(text).toLowerCase()) ?? [];
  const book = bookNamed(name);
  if (!book) return undefined;
  const parts = numbers
    .replace(/ ?[-‐-―−] ?/g, '-')
    .replace(/ ?[,;] ?/g, ',')
    .replace(/ ?(?:[:.]|v+\.?) ?| /g, ':')
    .split(',');
  // A number alone is a verse once a verse was named, and in a book of one chapter. "Jude 1" is all of Jude.
  let versesOf = book.chapters === 1 && numbers !== '1' ? 1 : undefined;
  const placeOf = (written: string): Place => {
    const [first = 0, verse] = written.split(':').map(Number);
    if (verse === undefined) return versesOf ? { chapter: versesOf, verse: first } : { chapter: first };
    versesOf = first;
    return { chapter: first, verse };
  };
  if (!parts.every((part) => /^\d{1,3}(:\d{1,3})?(-\d{1,3}(:\d{1,3})?)?$/.test(part))) return undefined;
  const spans = parts.map((part) => {
    const [from = { chapter: 0 }, to = from] = part.split('-').map(placeOf);
    return { from, to: (to.chapter - from.chapter || (to.verse ?? 0) - (from.verse ?? 0)) < 0 ? from : to };
  });
  return { book, spans };
}

export function writeReading({ book, spans }: Reading): string {
  let last: Place | undefined;
  const write = (place: Place): string => {
    const { chapter, verse } = place;
    const written = verse && last?.verse && last.chapter === chapter ? [verse] : [chapter, verse ?? []].flat();
    last = place;
    return written.join(':');
  };
  const ends = ({ from, to }: Span) => (from.chapter === to.chapter && from.verse === to.verse ? [from] : [from, to]);
  return `${book.name} ${spans.map((span) => ends(span).map(write).join('-')).join(', ')}`;
}

const ordinals = [/^(?:i|1st|first) /, /^(?:ii|2nd|second) /, /^(?:iii|3rd|third) /];
const bare = (name: string): string => name.toLowerCase().replace(/[ .]/g, '');

/** By one of its spellings, by its publishers' code, or by the beginning of its name and of no other. */
function bookNamed(typed: string): BibleBook | undefined {
  const name = bare(ordinals.reduce((text, ordinal, index) => text.replace(ordinal, `${index + 1}`), typed));
  const begun = bibleBooks.filter((book) => bare(book.name).startsWith(name));
  return (
    bibleBooks.find((book) =>
      [...spellingsOf(book), usfmBookCodes.get(book.name) ?? book.name, ...(otherNames[book.name] ?? [])].some(
        (spelling) => bare(spelling) === name,
      ),
    ) ?? (begun.length === 1 ? begun[0] : undefined)
  );
}

const otherNames: Readonly<Record<string, readonly string[]>> = {
  'Song of Solomon': ['song of songs'],
  Revelation: ['revelations'],
};
