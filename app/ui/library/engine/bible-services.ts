/*
 * Looks up passages and steps from verse to verse, over two web services. Swahili comes as whole
 * chapters, from which the verses are picked here; other translations are asked for by reference.
 * Both ways end in `#ask`, which takes the service's address from the settings and throws
 * `Unanswered` where there is no address or the server fails. Refusals carry a sentence instead,
 * often the service's own.
 */
import { usfmBookCodes } from '../../../shared/bible-books.ts';
import { isNumber, isText } from '../../../shared/check.ts';
import { asRecord, type Loose } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { parseScriptureReference, versesOf, writeReference } from '../../../shared/scripture-reference.ts';
import { askService, type ServiceReply, said } from '../../shell/engine/ask-service.ts';
import { askSettings } from '../../shell/engine/ask-settings.ts';
import { chapterVerses, verseNumbers } from '../model/bible-chapter.ts';
import { SWAHILI_TRANSLATION_ID } from '../model/bible-version.ts';
import { neighbouringChapter, parseVersePosition } from '../model/verse-position.ts';

export type ScripturePassage = { readonly reference: string; readonly text: string; readonly translation_id: string };

/** The service has answered, and knows no such verses. */
export class MissingPassage extends Refusal {}

/** No answer, or none that can be used. What the operator is told depends on what was asked for. */
export class Unanswered extends Error {}

type Address = 'biblePassageAddress' | 'bibleChapterAddress';

/** The two services that scripture comes from, wherever the settings say that they are. */
export class BibleServices {
  /**
   * By request path. It holds promises, not replies, so lookups that overlap share one request.
   */
  readonly #chapters = new Map<string, Promise<Loose>>();
  #settings: Loose | undefined;
  readonly #fetch: typeof fetch;

  constructor(client: typeof fetch) {
    this.#fetch = client;
  }

  passage(reference: string, translation: string): Promise<ScripturePassage> {
    return translation === SWAHILI_TRANSLATION_ID
      ? this.#lookupSwahiliPassage(reference, translation)
      : this.#fetchBiblePassage(reference, translation);
  }

  /** The reference of the next or the previous verse, across the ends of chapters and books. */
  async stepBibleReference(reference: string, direction: 1 | -1, translation: string): Promise<string> {
    const from = parseVersePosition(reference, direction);
    if (!from) throw new Refusal('Use a reference like John 3:16 before scrolling verses');
    // `other` is named only for its type here, so its declaration may follow.
    const countOf = ({ book, chapter }: typeof other) => this.#chapterVerseCount(book.name, chapter, translation);
    const other = neighbouringChapter(from, direction);
    // Forward needs the length of this chapter, backward doesn't: from verse 16 of 36 a step gives
    // 17, and from verse 2 back to 1 nothing is asked.
    const staysInChapter = direction > 0 ? from.verse < (await countOf(from)) : from.verse > 1;
    if (staysInChapter) return writeReference({ ...from, startVerse: from.verse + direction });
    // Backward from verse 1 lands on the last verse of the chapter before: if that one has 25, on
    // 25.
    return writeReference({ ...other, startVerse: direction > 0 ? 1 : await countOf(other) });
  }

  async #fetchBiblePassage(reference: string, translation: string): Promise<ScripturePassage> {
    const { ok, status, body } = await this.#askForPassage(reference, translation);
    // A reply can succeed and still be useless: an `error` field or blank text counts as failure
    // too. Only status 404 becomes `MissingPassage`; the rest are plain refusals.
    if (!ok || body?.error || !isText(body?.text) || !body.text.trim()) {
      throw new (status === 404 ? MissingPassage : Refusal)(said(body?.error, 'Bible passage was not found'));
    }
    return {
      reference: said(body.reference, reference),
      text: body.text,
      translation_id: said(body.translation_id, translation),
    };
  }

  async #lookupSwahiliPassage(reference: string, translation: string): Promise<ScripturePassage> {
    const asked = parseScriptureReference(reference);
    if (!asked) throw new Refusal('Use a reference like John 3:16');
    const reply = await this.#fetchSwahiliChapter(translation, asked.book.name, asked.chapter);
    const verses = versesOf(asked, chapterVerses(reply));
    // The chapter did arrive, but holds none of the verses asked for. A chapter that can't be had
    // is refused earlier, in `#fetchSwahiliChapter`.
    if (verses.length === 0) throw new MissingPassage('Swahili passage was not found');
    return {
      reference: writeReference(asked),
      text: verses.map(({ text }) => text).join('\n'),
      translation_id: said(asRecord(reply.translation).shortName, translation),
    };
  }

  /** Never a guess: a chapter taken for shorter than it is would put the wrong verse on Program. */
  async #chapterVerseCount(book: string, chapter: number, translation: string): Promise<number> {
    let numbers: readonly number[];
    if (translation === SWAHILI_TRANSLATION_ID) {
      const reply = await this.#fetchSwahiliChapter(translation, book, chapter);
      // The stated count joins the verse numbers found, and the largest wins: verses up to 35 with
      // a stated 36 give 36.
      numbers = [...chapterVerses(reply).map(({ verse }) => verse), ...[reply.numberOfVerses].filter(isNumber)];
    } else {
      const { body } = await this.#askForPassage(`${book} ${chapter}`, translation);
      if (isText(body?.error)) throw new Refusal(body.error);
      numbers = verseNumbers(body ?? {});
    }
    // `Math.max` of nothing is minus infinity, which would pass for a chapter's length.
    if (numbers.length === 0) throw new Unanswered();
    return Math.max(...numbers);
  }

  /** One request a chapter. One that failed is forgotten, so that the next lookup tries again. */
  #fetchSwahiliChapter(translation: string, book: string, chapter: number): Promise<Loose> {
    const path = `/api/${encodeURIComponent(translation)}/${usfmBookCodes.get(book)}/${chapter}.json`;
    let request = this.#chapters.get(path);
    if (!request) {
      request = this.#ask('bibleChapterAddress', path).then(({ ok, body }) => {
        if (ok && body && asRecord(body.chapter).content) return body;
        throw new Refusal(said(body?.error, 'Swahili Bible passage was not found'));
      });
      // This handler runs only after the line below has stored the promise, so the deletion can't
      // come too early. Callers await `request` itself and still get its error.
      request.catch(() => this.#chapters.delete(path));
      this.#chapters.set(path, request);
    }
    return request;
  }

  #askForPassage(reference: string, translation: string): Promise<ServiceReply> {
    const path = `/${encodeURIComponent(reference)}?translation=${encodeURIComponent(translation)}`;
    return this.#ask('biblePassageAddress', path);
  }

  async #ask(service: Address, path: string): Promise<ServiceReply> {
    // Settings are kept once they hold the address; while it is missing, each request asks for
    // them anew.
    if (!this.#settings?.[service]) this.#settings = await askSettings(this.#fetch);
    const address = this.#settings?.[service];
    if (!isText(address)) throw new Unanswered();
    const reply = await askService(this.#fetch, address + path);
    // Other failures, such as 404, go back to the caller, who reads the status and the error text.
    if (reply.status === 0 || reply.status >= 500) throw new Unanswered();
    return reply;
  }
}
