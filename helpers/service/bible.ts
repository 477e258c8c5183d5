import { Hono } from 'hono';
import { bibleBooks, usfmBookCodes } from '../../app/shared/bible-books.ts';
import { parseScriptureReference, versesOf, writeReference } from '../../app/shared/scripture-reference.ts';
import type { BibleTexts } from './bible-texts.ts';
import { Refusal } from './requests.ts';

const notFound = () => new Refusal(404, 'Bible passage was not found');

/** Answers as the two public Bible services do, so that a church without internet reads scripture too. */
export function bibleRoutes(texts: BibleTexts): Hono {
  return new Hono()
    .get('/passages/:reference', async (c) => {
      const asked = parseScriptureReference(c.req.param('reference'));
      if (!asked) throw new Refusal(400, 'Use a reference like John 3:16');
      const translation = c.req.query('translation') || 'web';
      const verses = versesOf(asked, await texts.chapter(translation, asked.book, asked.chapter));
      if (verses.length === 0) throw notFound();
      // A range may reach beyond the chapter: the screen names the verses that it shows.
      const found = asked.startVerse ? { startVerse: verses[0]?.verse, endVerse: verses.at(-1)?.verse } : {};
      return c.json({
        reference: writeReference({ ...asked, ...found }),
        text: verses.map(({ text }) => text).join('\n'),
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
