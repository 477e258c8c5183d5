import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { BibleBook } from '../../app/shared/bible-books.ts';
import type { Verse } from '../../app/shared/scripture-reference.ts';
import { HttpRefusal } from './requests.ts';

const PATIENCE_MS = 10_000;
/** More than any service reads; the oldest makes room. */
const KEPT_CHAPTERS = 200;

/**
 * The Bibles that are installed on this computer as SWORD modules, read through `diatheke`. Nothing that a request
 * says reaches its command line: modules are named as it lists them itself, and books as our table does.
 */
export class BibleTexts {
  readonly #chapters = new Map<string, Promise<readonly Verse[]>>();
  #modules: readonly string[] = [];
  #listing: Promise<readonly string[]> | undefined;

  /** The verses that have a text, their lines of poetry kept. */
  async chapter(translation: string, book: BibleBook, chapter: number): Promise<readonly Verse[]> {
    const module = await this.#moduleOf(translation);
    const key = `${module} ${book.name} ${chapter}`;
    let verses = this.#chapters.get(key);
    if (!verses) {
      // After the name of a book with one chapter, a number is taken for a verse.
      const place = book.chapters === 1 ? book.name : `${book.name} ${chapter}`;
      // Notes are asked for because they stand where a blank belongs: without them two words run together.
      verses = diatheke('-b', module, '-f', 'internal', '-o', 'fs', '-l', 'en', '-k', place).then((output) =>
        readVerses(output, chapter),
      );
      verses.catch(() => this.#chapters.delete(key));
      this.#chapters.set(key, verses);
      for (const old of [...this.#chapters.keys()].slice(0, -KEPT_CHAPTERS)) this.#chapters.delete(old);
    }
    return verses;
  }

  /** Looks again before it refuses: a text may have been installed meanwhile. */
  async #moduleOf(translation: string): Promise<string> {
    const find = () => this.#modules.find((module) => isModuleOf(translation, module));
    if (!find()) {
      // Whoever asks meanwhile shares this listing: each one is a process.
      this.#listing ??= installedBibles().finally(() => {
        this.#listing = undefined;
      });
      this.#modules = await this.#listing;
    }
    const module = find();
    if (module) return module;
    throw new HttpRefusal(
      404,
      this.#modules.length === 0
        ? 'No Bible text is installed on this computer: install diatheke and a Bible for it, such as the SWORD module KJV.'
        : `The Bible version ${translation.toUpperCase()} is not installed on this computer: choose ${either.format(this.#modules.map(codeOf))}.`,
    );
  }
}

/** A module is called by its code, as `KJV`, or by language, code and year, as `engWEB2015eb`. */
const codeOf = (module: string): string => module.replace(/^(?:[a-z]{3})?(.+?)(?:\d{4})?eb$/, '$1').toUpperCase();

const isModuleOf = (translation: string, module: string): boolean =>
  [module, module.replace(/(?:\d{4})?eb$/, ''), codeOf(module)].some((name) => bare(name) === bare(translation));

const bare = (code: string): string => code.replace(/[^a-z0-9]/gi, '').toLowerCase();

const either = new Intl.ListFormat('en', { type: 'disjunction' });

async function installedBibles(): Promise<readonly string[]> {
  try {
    // Commentaries and dictionaries follow the Bibles, each kind under its heading.
    const [, bibles = ''] = (await diatheke('-b', 'system', '-k', 'modulelist')).split(/^.*:$/m);
    return bibles.match(/^\S+(?= : )/gm) ?? [];
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return [];
    throw error;
  }
}

async function diatheke(...args: string[]): Promise<string> {
  const { stdout } = await promisify(execFile)('diatheke', args, { timeout: PATIENCE_MS, maxBuffer: 2 ** 23 });
  return stdout;
}

/** A line a verse: a heading perhaps, then `John 3:16: ` and the text in OSIS markup. */
function readVerses(output: string, chapter: number): readonly Verse[] {
  return [...output.matchAll(new RegExp(`^.*? ${chapter}:(\\d+): (.*)$`, 'gm'))]
    .map(([, verse, markup = '']) => ({ verse: Number(verse), text: plainText(markup) }))
    .filter(({ text }) => text);
}

function plainText(markup: string): string {
  return markup
    .replace(/<chapter eID.*/, '') // behind the last verse of all stands a glossary
    .replace(/<(title|speaker)\b.*?<\/\1>/g, ' ')
    .replace(/<note\b.*?<\/note>/g, '\0')
    .replace(/<(?:l|lb|div|item)\b[^>]*>/g, '\n')
    .replace(/<[^>]*>|¶/g, '')
    .replace(/(?<![—“‘(\0])\0+(?=[\p{L}\p{N}“‘(])/gu, ' ')
    .replaceAll('\0', '')
    .replace(/\\nd /g, '') // a typesetter's mark that was left in the King James text
    .replace(/ +(?=[,.;?!])/g, '')
    .replace(/\s*\n\s*/g, '\n')
    .replace(/ +/g, ' ')
    .trim();
}
