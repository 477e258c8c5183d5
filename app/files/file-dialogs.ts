import { mkdir, readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import type { FileWish, FolderEntry, FolderListing } from '../shared/host-dialogs.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import { within } from '../shared/waiting.ts';
import type { ConsolePage } from '../windows/console-page.ts';
import type { MessageBoxes } from '../windows/message-boxes.ts';
import { examine, freePlace } from './examine.ts';
import { usualPlaces } from './usual-places.ts';

/** A share on the network whose computer went off says nothing at all. */
const ANSWER_MS = 1000;

type Start = { readonly folder: string; readonly name: string };

type DialogOptions = {
  /** The desktop's own dialog. No answer: this desktop has none. */
  readonly system: (wish: FileWish, start: Start) => Promise<{ readonly path?: string } | undefined>;
  readonly page: Pick<ConsolePage, 'ask' | 'show'>;
  readonly boxes: Pick<MessageBoxes, 'show'>;
};

/** Lets the operator choose a file or a folder: in the desktop's own dialog, and on the console where there is none. */
export class FileDialogs {
  readonly #options: DialogOptions;
  /** What the console's dialog is open for. Only then may its page look into folders. */
  #wish: FileWish | undefined;
  #lastFolder: string | undefined;
  #isOpen = false;

  constructor(options: DialogOptions) {
    this.#options = options;
  }

  /** Nothing when somebody cancelled. A file that is to be saved over was confirmed. */
  async choose(wish: FileWish): Promise<string | undefined> {
    if (this.#isOpen) throw new Refusal('Close the open file dialog first');
    this.#isOpen = true;
    try {
      const { suggestion = '' } = wish;
      const wanted = isAbsolute(suggestion) ? startAt(suggestion) : { folder: this.#lastFolder, name: suggestion };
      const start = await withFreeName({ ...wanted, folder: await placeAt(wanted.folder) }, suggestion);
      await this.#options.page.show();
      const { path } = (await this.#options.system(wish, start)) ?? { path: await this.#chooseOnConsole(wish, start) };
      // What follows the choice of a folder is most often a file in it.
      if (path) this.#lastFolder = wish.purpose === 'folder' ? path : dirname(path);
      return path;
    } finally {
      this.#isOpen = false;
    }
  }

  /** What the console's dialog asks while it is open. */
  async browse(request: unknown): Promise<FolderListing> {
    const { op, path } = asRecord(request);
    const wish = this.#wish;
    if (!wish || typeof path !== 'string' || !isAbsolute(path)) throw new Refusal('Unavailable');
    if (op === 'create' && wish.purpose !== 'open') await mkdir(path).catch(refuse('The folder could not be created'));
    else if (op !== 'list') throw new Refusal('Invalid folder action');
    return listFolder(resolve(path), wish).catch(refuse('This folder can’t be opened'));
  }

  async #chooseOnConsole(wish: FileWish, start: Start): Promise<string | undefined> {
    const { purpose, title, filter } = wish;
    this.#wish = wish;
    const answer = await this.#options.page
      .ask('choose-file', { purpose, title, filter, ...start, places: await existingPlaces() })
      .finally(() => {
        this.#wish = undefined;
      });
    if (typeof answer !== 'string' || !isAbsolute(answer)) return;
    const path = resolve(answer);
    const mayWrite = purpose !== 'save' || !(await examine(path)) || (await this.#mayReplace(path));
    return mayWrite ? path : this.#chooseOnConsole(wish, startAt(path));
  }

  async #mayReplace(path: string): Promise<boolean> {
    const answer = await this.#options.boxes.show({
      kind: 'warning',
      message: `Replace “${basename(path)}”?`,
      detail: `A file of this name exists in ${dirname(path)}. What it holds will be lost.`,
      buttons: ['Cancel', 'Replace'],
      preferred: 'Cancel',
      cancel: 'Cancel',
    });
    return answer === 'Replace';
  }
}

const startAt = (path: string): Start => ({ folder: dirname(path), name: basename(path) });

/** People take what is proposed: that may write over the file of the very `suggestion`, and over no other. */
async function withFreeName(start: Start, suggestion: string): Promise<Start> {
  const path = join(start.folder, start.name);
  if (start.name === '' || path === suggestion) return start;
  const free = await within(ANSWER_MS, freePlace(path));
  return free ? startAt(free) : start;
}

/** Another place once the folder is gone, as with a stick that was pulled. */
async function placeAt(folder: string | undefined): Promise<string> {
  if (folder && (await within(ANSWER_MS, examine(folder)))) return folder;
  return (await existingPlaces())[0]?.path ?? homedir();
}

const refuse = (sentence: string) => (): never => {
  throw new Refusal(sentence);
};

const byName = new Intl.Collator('en', { numeric: true }).compare;

async function listFolder(path: string, { filter }: FileWish): Promise<FolderListing> {
  const found = (await readdir(path, { withFileTypes: true })).filter(({ name }) => !name.startsWith('.'));
  const all = await Promise.all(
    found.map(async (entry) => {
      const place = { name: entry.name, path: join(path, entry.name) };
      const target = entry.isSymbolicLink() ? await examine(place.path) : entry;
      return { ...place, isFolder: target?.isDirectory() ?? false };
    }),
  );
  const entries = all
    .filter(({ name, isFolder }) => isFolder || (filter && name.toLowerCase().endsWith(`.${filter.extension}`)))
    .sort((one, other) => Number(other.isFolder) - Number(one.isFolder) || byName(one.name, other.name));
  return { path, parent: dirname(path) === path ? undefined : dirname(path), entries };
}

/** A dialog opens at the first. */
async function existingPlaces(): Promise<readonly FolderEntry[]> {
  const places = usualPlaces(process.platform, homedir());
  const found = await Promise.all(places.map(({ path }) => examine(path)));
  return places.filter((_, index) => found[index]?.isDirectory()).map((place) => ({ ...place, isFolder: true }));
}
