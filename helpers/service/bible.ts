import { Hono } from 'hono';
import { type BibleBook, bibleBooks, usfmBookCodes } from '../../app/shared/bible-books.ts';
import { inTurn } from '../../app/shared/in-turn.ts';
import { parseReading, type Span, writeReading } from './bible-reading.ts';
import type { BibleTexts } from './bible-texts.ts';
import { connection, HttpRefusal } from './requests.ts';

/** Each one that isn't kept yet starts a process. */
const MOST_CHAPTERS = 5;

const MOST_SPANS = 20;

/** Some texts mark no lines even in these. */
const poetry = ['Psalm', 'Proverbs', 'Song of Solomon', 'Lamentations'];

const notFound = () => new HttpRefusal(404, 'Bible passage was not found');

/** Answers as the two public Bible services do, so that a church without internet reads scripture too. */
export function bibleRoutes(texts: BibleTexts): Hono {
  const othersInTurn = inTurn();
  return new Hono()
    .use((c, next) => {
      if (connection(c).isThisComputer) return next();
      // Asked for all at once, the chapters of a Bible would take more memory than a computer has.
      const { signal } = c.req.raw;
      return othersInTurn(() => {
        if (signal.aborted) throw new HttpRefusal(408, 'Nobody waits for this any more');
        return next();
      });
    })
    .get('/passages/:reference', async (c) => {
      const asked = parseReading(c.req.param('reference'));
      if (!asked) throw new HttpRefusal(400, 'Use a reference like John 3:16');
      const { book, spans } = asked;
      if (spans.length > MOST_SPANS) throw new HttpRefusal(400, `Look up at most ${MOST_SPANS} places at once`);
      if (spans.some(({ from }) => from.chapter < 1 || from.chapter > book.chapters)) throw notFound();
      if (new Set(spans.flatMap((span) => chaptersOf(book, span))).size > MOST_CHAPTERS) {
        throw new HttpRefusal(400, `Look up at most ${MOST_CHAPTERS} chapters at once`);
      }
      const translation = c.req.query('translation') || 'web';
      const found = await Promise.all(spans.map((span) => read(texts, translation, book, span)));
      const verses = found.flatMap((part) => part.verses);
      return c.json({
        reference: writeReading({ book, spans: found }),
        text: found.map((part) => runOn(book, part.verses)).join('\n'),
        translation_id: translation,
        verses,
      });
    })
    .get('/chapters/api/:translation/:book/:file{[1-9]\\d*\\.json}', async (c) => {
      const { translation, book: code, file } = c.req.param();
      const book = bibleBooks.find(({ name }) => usfmBookCodes.get(name) === code);
      const chapter = Number.parseInt(file, 10);
      if (!book || chapter > book.chapters) throw notFound();
      const verses = await texts.chapter(translation, book, chapter);
      if (verses.length === 0) throw notFound();
      return c.json({
        translation: { shortName: translation.toUpperCase() },
        chapter: { content: verses.map(({ verse, text }) => ({ type: 'verse', number: verse, content: [text] })) },
      });
    });
}

/** Prose runs on from verse to verse. Poetry keeps its lines. */
function runOn(book: BibleBook, verses: readonly { readonly text: string }[]): string {
  const hasLines = (index: number) => poetry.includes(book.name) || verses[index]?.text.includes('\n');
  return verses
    .map(({ text }, index) => (index === 0 ? '' : hasLines(index - 1) || hasLines(index) ? '\n' : ' ') + text)
    .join('');
}

function chaptersOf(book: BibleBook, { from, to }: Span): readonly number[] {
  return Array.from({ length: Math.min(to.chapter, book.chapters) - from.chapter + 1 }, (_, n) => from.chapter + n);
}

/** A span may reach beyond what is there, so it comes back with its real ends: the screen names what it shows. */
async function read(texts: BibleTexts, translation: string, book: BibleBook, span: Span) {
  const { from, to } = span;
  const chapters = chaptersOf(book, span).map(async (chapter) =>
    (await texts.chapter(translation, book, chapter)).map((verse) => ({ chapter, ...verse })),
  );
  const verses = (await Promise.all(chapters))
    .flat()
    .filter(({ chapter, verse }) => chapter > from.chapter || verse >= (from.verse ?? 1))
    .filter(({ chapter, verse }) => chapter < to.chapter || verse <= (to.verse ?? verse));
  const [first, last] = [verses[0], verses.at(-1)];
  if (!first || !last) throw notFound();
  const isWhole = from.verse === undefined && to.verse === undefined;
  return isWhole ? { from, to: { chapter: last.chapter }, verses } : { from: first, to: last, verses };
}
