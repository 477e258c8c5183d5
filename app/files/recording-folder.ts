import { type FileHandle, open, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import type { Handler } from '../bridge/bridge-server.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { FileDialogs } from './file-dialogs.ts';

/** Letters, digits and a few signs, and no dot at the front: a name can't lead out of the folder. */
const FILE_NAME = /^\w[\w .()-]{0,119}$/;

/** A file that is being written, under another name until it is whole. */
type Writing = { readonly handle: FileHandle; readonly part: string; readonly folder: string; readonly name: string };

type Options = {
  /** Remembers the folder from start to start. */
  readonly file: string;
  readonly dialogs: Pick<FileDialogs, 'choose'>;
};

/**
 * The folder for the console's own recordings. It is chosen in the desktop's dialog: the browser's puts a second question
 * beneath it, which the press that closed the dialog answers with no. The page learns its name, never its path.
 */
export class RecordingFolder {
  readonly #options: Options;
  /** By name: a long recording is still being saved while the next one ends. */
  readonly #writing = new Map<unknown, Writing>();

  constructor(options: Options) {
    this.#options = options;
  }

  readonly request: Handler = async (request) => {
    const { op, name, bytes } = asRecord(request);
    switch (op) {
      case 'current':
        return this.#told(await this.#folder());
      case 'choose':
        return this.#choose();
      case 'begin':
        return this.#begin(name);
      case 'write':
        if (!(bytes instanceof Uint8Array)) throw new Refusal('Invalid recording');
        return this.#write(bytes);
      case 'end':
        return this.#orGiveUp(name, (writing) => this.#end(writing));
      default:
        throw new Refusal('Unavailable');
    }
  };

  async close(): Promise<void> {
    await Promise.all([...this.#writing.keys()].map((name) => this.#giveUp(name)));
  }

  /** What was left half-written is of no use: the page still has the whole recording. */
  async #giveUp(name: unknown): Promise<void> {
    const writing = this.#writing.get(name);
    this.#writing.delete(name);
    // A disk that was pulled refuses both.
    await writing?.handle.close().catch(console.error);
    if (writing) await rm(writing.part, { force: true }).catch(console.error);
  }

  /** A full disk gets back what room the half has taken. */
  async #orGiveUp(name: unknown, work: (writing: Writing) => Promise<void>): Promise<void> {
    const writing = this.#writing.get(name);
    if (!writing) throw new Refusal('This recording is not being saved');
    try {
      await work(writing);
    } catch (problem) {
      await this.#giveUp(name);
      throw problem;
    }
  }

  async #choose(): Promise<unknown> {
    const folder = await this.#options.dialogs.choose({ purpose: 'folder', title: 'Choose a folder for recordings' });
    if (folder) await writeFile(this.#options.file, JSON.stringify({ folder }));
    return this.#told(folder);
  }

  async #begin(name: unknown): Promise<void> {
    const folder = await this.#folder();
    if (!folder) throw new Refusal('The recording folder is gone. Choose Folder again.');
    if (typeof name !== 'string' || !FILE_NAME.test(name)) throw new Refusal('Invalid recording name');
    await this.#giveUp(name);
    const part = join(folder, `${name}.part`);
    this.#writing.set(name, { handle: await open(part, 'w'), part, folder, name });
  }

  async #write(bytes: Uint8Array): Promise<void> {
    // On a full disk, half a recording would take what little room is left.
    await this.#current.handle.appendFile(bytes).catch(async (problem) => {
      await this.close();
      throw problem;
    });
  }

  async #end(): Promise<void> {
    const { handle, part, folder, name } = this.#current;
    await handle.sync();
    await handle.close();
    await rename(part, await freePlace(folder, name));
    this.#writing.delete(name);
  }

  /** Nothing while it is away, as on a disk that isn't plugged in. */
  async #folder(): Promise<string | undefined> {
    const stored = await readFile(this.#options.file, 'utf8').catch(() => '{}');
    const { folder } = asRecord(JSON.parse(stored));
    if (typeof folder !== 'string') return;
    return (await stat(folder).catch(() => undefined))?.isDirectory() ? folder : undefined;
  }

  #told(folder: string | undefined): { readonly name: string } | undefined {
    return folder === undefined ? undefined : { name: basename(folder) || folder };
  }
}

/** No recording takes the place of another. */
async function freePlace(folder: string, name: string): Promise<string> {
  const ending = extname(name);
  for (let count = 1; ; count += 1) {
    const place = join(folder, count === 1 ? name : `${basename(name, ending)} (${count})${ending}`);
    if (!(await stat(place).catch(() => undefined))) return place;
  }
}
