import { randomBytes } from 'node:crypto';
import { createWriteStream, mkdirSync, readdirSync, rmSync, statfsSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { Database } from 'libsql';
import { mediaTypeOf } from '../../../app/shared/media-types.ts';
import type { UserAsset } from '../../../app/ui/program/model/live-background.ts';
import { HttpRefusal, nameOf } from '../requests.ts';

/** Anybody on the network can make an account, and recordings need the disk. */
const KEPT_FREE = 2 ** 30;
/** How many bytes are written between two looks at the disk: others fill it too. */
const BETWEEN_LOOKS = 16 * 2 ** 20;
const UNFINISHED = '.part';

type Row = { readonly key: string; readonly name: string; readonly size: number; readonly uploaded_at: string };

export type UploadStoreOptions = {
  readonly folder: string;
  readonly database: Database;
  readonly now: () => number;
  readonly freeBytes?: (folder: string) => number;
};

function freeOnDisk(folder: string): number {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize;
}

const toAsset = ({ key, name, size, uploaded_at }: Row): UserAsset => ({
  key,
  name,
  url: `/uploads/${key}`,
  contentType: mediaTypeOf(key),
  size,
  uploadedAt: uploaded_at,
});

/** The accounts' pictures and films. A key is its file's name, and can't be guessed; the sender's name is only shown. */
export class UploadStore {
  readonly folder: string;
  readonly #database: Database;
  readonly #now: () => number;
  readonly #freeBytes: (folder: string) => number;

  constructor({ folder, database, now, freeBytes = freeOnDisk }: UploadStoreOptions) {
    this.folder = folder;
    this.#database = database;
    this.#now = now;
    this.#freeBytes = freeBytes;
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    // Left by a service that ended in the middle of an upload.
    for (const name of readdirSync(folder)) if (name.endsWith(UNFINISHED)) rmSync(join(folder, name));
  }

  /** Newest first. */
  list(account: string): readonly UserAsset[] {
    const rows = this.#database.prepare('SELECT * FROM uploads WHERE account = ? ORDER BY rowid DESC').all(account);
    return (rows as Row[]).map(toAsset);
  }

  needRoomFor(bytes: number): void {
    if (this.#freeBytes(this.folder) - bytes < KEPT_FREE) {
      throw new HttpRefusal(507, 'The disk is nearly full. Make room on it and try again.');
    }
  }

  /** Keeps all of the content, or nothing of it. */
  async save(account: string, sentName: string, content: AsyncIterable<Buffer> | Iterable<Buffer>): Promise<UserAsset> {
    const name = nameOf(sentName).slice(-255);
    const extension = extname(`file${name}`).toLowerCase();
    if (!/^(image|video)\//.test(mediaTypeOf(extension))) throw new HttpRefusal(415, 'Choose an image or video file');
    const key = randomBytes(16).toString('hex') + extension;
    const file = join(this.folder, key);
    const writer = createWriteStream(file + UNFINISHED, { flush: true });
    const closed = new Promise<void>((resolve) => writer.once('close', resolve));
    try {
      await pipeline(this.#whileThereIsRoom(content), writer);
      if (writer.bytesWritten === 0) throw new HttpRefusal(400, 'This file is empty');
      await rename(file + UNFINISHED, file);
      const row = { key, name, size: writer.bytesWritten, uploaded_at: new Date(this.#now()).toISOString() };
      this.#database
        .prepare('INSERT INTO uploads (key, account, name, size, uploaded_at) VALUES (?, ?, ?, ?, ?)')
        .run(key, account, name, row.size, row.uploaded_at);
      return toAsset(row);
    } catch (problem) {
      // A file that is still being opened would appear after its removal.
      await closed;
      await Promise.all([file, file + UNFINISHED].map((path) => rm(path, { force: true })));
      throw problem;
    }
  }

  async remove(account: string, key: string): Promise<void> {
    const isOwn = this.#database.prepare('SELECT 1 FROM uploads WHERE account = ? AND key = ?').get(account, key);
    if (!isOwn) throw new HttpRefusal(404, 'Upload not found');
    // The file first: on a full disk it makes the room that the database needs.
    await rm(join(this.folder, key), { force: true });
    this.#database.prepare('DELETE FROM uploads WHERE key = ?').run(key);
  }

  async *#whileThereIsRoom(content: AsyncIterable<Buffer> | Iterable<Buffer>): AsyncIterable<Buffer> {
    let sinceLook = BETWEEN_LOOKS;
    for await (const piece of content) {
      if (sinceLook >= BETWEEN_LOOKS) {
        this.needRoomFor(piece.length);
        sinceLook = 0;
      }
      sinceLook += piece.length;
      yield piece;
    }
  }
}
