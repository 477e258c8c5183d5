/*
 * Keeps published LUTs and backgrounds: their contents in a folder, their descriptions as JSON in
 * the database. A file arrives by `upload` and waits unlisted until a publication names its
 * digest. Publishing runs in a transaction that first inserts a row, because the row's number goes
 * into the item's id or address, and a failed check takes the row back. Backgrounds are also
 * sorted into numbered packs, whose version rises with each change. Files that no listing has are
 * deleted after a removal, on request, or by a sweep once they are a day old.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'libsql';
import {
  BACKGROUNDS_PATH,
  type BackgroundPack,
  filesOf,
  isCatalog,
  PUBLISHED_KEY,
  readPackManifest,
  type SharedBackground,
} from '../../../app/shared/background-pack.ts';
import { parseCubeLut } from '../../../app/ui/video/model/cube-file.ts';
import { isValidSharedLutItem, MOST_OFFERED_LUTS, type SharedLutItem } from '../../../app/ui/video/model/shared-lut.ts';
import { HttpRefusal } from '../requests.ts';

/**
 * One day: how long an upload may wait to be published before a sweep deletes it.
 */
const UNTAKEN_MS = 86_400_000;
/** What the desktop program reads of the list of packs. */
const LONGEST_PACK_LIST = 512 * 1024;

/**
 * `file` and `poster` are ids that `upload` gave. `publishLut` doesn't look at `poster`.
 */
export type Publication = {
  readonly name: string;
  readonly collection: string;
  readonly file: string;
  readonly poster: string;
};

/**
 * `number` is the key of the row and sets the order of the lists; `pack` matters for backgrounds.
 */
type Listing<Item> = { readonly number: number; readonly pack: number; readonly item: Item };
type Options = {
  readonly folder: string;
  readonly database: Database;
  readonly now: () => number;
  /** Those that the build made. */
  readonly builtPacks: () => readonly BackgroundPack[];
};

/**
 * LUTs and backgrounds for every account. A file is named by its SHA-256, which is also the id of its upload, and stays
 * while a listing has it. One bad entry makes clients refuse a whole list, so each passes their own checks here.
 */
export class SharedLibrary {
  readonly #options: Options;
  readonly #database: Database;

  constructor(options: Options) {
    this.#options = options;
    this.#database = options.database;
    // The folder has to exist before the sweep lists it.
    mkdirSync(options.folder, { recursive: true, mode: 0o700 });
    this.#sweep();
  }

  get luts(): readonly SharedLutItem[] {
    return this.#listings<SharedLutItem>('lut').map(({ item }) => item);
  }

  get backgrounds(): readonly SharedBackground[] {
    return this.#listings<SharedBackground>('background').map(({ item }) => item);
  }

  /** The built ones, then ours. */
  get packs(): readonly BackgroundPack[] {
    const listings = this.#listings<SharedBackground>('background');
    const rows = this.#database.prepare('SELECT * FROM shared_packs ORDER BY number').all() as {
      number: number;
      version: number;
    }[];
    const ours = rows.map(({ number, version }) => ({
      id: `shared-library-${number}`,
      name: `Shared library ${number}`,
      version,
      items: listings.filter(({ pack }) => pack === number).map(({ item }) => item),
    }));
    // A pack without listings is hidden, but its row stays, so its version goes on from there when
    // the pack is used again.
    return [...this.#options.builtPacks(), ...ours.filter(({ items }) => items.length > 0)];
  }

  /**
   * The id is the row's number as text, which `remove` turns back into a number.
   */
  get items() {
    return (['lut', 'background'] as const).flatMap((kind) =>
      this.#listings<SharedLutItem | SharedBackground>(kind).map(({ number, item: { name, collection } }) => ({
        id: String(number),
        name,
        kind,
        collection,
      })),
    );
  }

  /** The file behind an address, if a listing has it. */
  fileAt(path: string): string | undefined {
    // The requested path is only compared. The name on disk comes from the listing, so a request
    // can't point to another file.
    const found = this.#listedFiles().find((file) => file.path === path);
    return found && join(this.#options.folder, found.sha256);
  }

  /**
   * The same content gives the same id, so a file sent twice is stored once.
   */
  upload(content: Uint8Array): string {
    this.#sweep();
    const id = createHash('sha256').update(content).digest('hex');
    const file = join(this.#options.folder, id);
    // A published file isn't touched: somebody may be playing it.
    if (this.#listedFiles().some(({ sha256 }) => sha256 === id)) return id;
    writeFileSync(file, content, { flush: true });
    const now = new Date(this.#options.now());
    // The sweep compares file times with `now`, so the time is set by that same clock. Sending an
    // unlisted file again starts its day anew.
    utimesSync(file, now, now);
    return id;
  }

  publishLut({ name, collection, file: sha256 }: Publication): void {
    const content = this.#uploaded(sha256);
    // Counted before the new row exists, so the list can reach `MOST_OFFERED_LUTS` but not pass
    // it.
    if (this.luts.length >= MOST_OFFERED_LUTS)
      throw new HttpRefusal(409, 'The list of shared LUTs is full. Remove some first.');
    const { size: cubeSize } = refusing(() => parseCubeLut(new TextDecoder().decode(content), name));
    this.#list('lut', (number) => {
      // The number keeps ids apart when one file is listed twice: listing 26 ends in `-0000001a`.
      // Both listings share one address, which leads to the same content.
      const id = `${sha256}-${number.toString(16).padStart(8, '0')}`;
      const item = { id, name, collection, sha256, url: `/shared-luts/${sha256}.cube`, size: content.length, cubeSize };
      if (!isValidSharedLutItem(item)) throw new HttpRefusal(400, 'This LUT can’t be listed.');
      this.#database.prepare('UPDATE shared_listings SET item = ? WHERE number = ?').run(JSON.stringify(item), number);
    });
  }

  publishBackground({ name, collection, file: sha256, poster: posterSha256 }: Publication): void {
    const [video, poster] = [this.#uploaded(sha256), this.#uploaded(posterSha256)];
    // An MP4 file begins with the four-byte length of its first box, then the box's type, so
    // `ftyp` stands in bytes 4 to 7.
    if (video.toString('latin1', 4, 8) !== 'ftyp') throw new HttpRefusal(400, 'A background must be an MP4 file.');
    // The three bytes that a JPEG begins with.
    if (poster.toString('hex', 0, 3) !== 'ffd8ff') throw new HttpRefusal(400, 'A poster must be a JPEG picture.');
    this.#list('background', (number) => {
      // The number is never given again; the digest keeps the key apart from those of a service that was set up anew.
      const key = `${PUBLISHED_KEY}${number}-${sha256.slice(0, 12)}`;
      const addresses = { url: `${BACKGROUNDS_PATH}${key}.mp4`, poster: `${BACKGROUNDS_PATH}${key}.jpg` };
      const item = {
        key,
        ...addresses,
        name,
        collection,
        contentType: 'video/mp4',
        size: video.length,
        posterSize: poster.length,
        sha256,
        posterSha256,
      };
      if (!isCatalog([item])) throw new HttpRefusal(400, 'This video or its poster is too small or too large.');
      // Asked while the row has no item yet. `#listings` passes over such a row, so the new files
      // are counted once, through the argument.
      const pack = this.#packWithRoom(video.length + poster.length);
      this.#database
        .prepare('UPDATE shared_listings SET item = ?, pack = ? WHERE number = ?')
        .run(JSON.stringify(item), pack, number);
      // Has to come before `this.packs` is read: a new pack has no row in `shared_packs` until
      // now, and the checks below would miss it.
      this.#raiseVersion(pack);
      const manifest = { schema: 1, packs: this.packs };
      // Both limits are for the whole list, built packs included. The size is counted in bytes of
      // UTF-8, not in characters.
      const isFull = manifest.packs.length > 64 || Buffer.byteLength(JSON.stringify(manifest)) > LONGEST_PACK_LIST;
      if (isFull) throw new HttpRefusal(409, 'The list of shared backgrounds is full. Remove some first.');
      // If this throws, the transaction takes back the listing, its pack and the raised version
      // together.
      refusing(() => readPackManifest(manifest));
    });
  }

  remove(id: string): void {
    // Noted before the row goes, because afterwards nothing tells which files it had. `discard`
    // then keeps those that another listing shares. It runs after the transaction, so a removal
    // that fails deletes no file.
    const before = this.#listedFiles().map(({ sha256 }) => sha256);
    this.#database.transaction(() => {
      // Text that isn't a number becomes 0. SQLite's own numbering starts at 1, so the answer is
      // the 404 below.
      const gone = this.#database.prepare('SELECT pack FROM shared_listings WHERE number = ?').get(Number(id) || 0) as
        | { pack: number | null }
        | undefined;
      if (!gone) throw new HttpRefusal(404, 'That listing is gone already.');
      this.#database.prepare('DELETE FROM shared_listings WHERE number = ?').run(Number(id));
      // Packs are counted from 1, so this passes over listings without a pack.
      if (gone.pack) this.#raiseVersion(gone.pack);
    })();
    this.discard(before);
  }

  /** Of these uploads, those that no listing has. */
  discard(ids: readonly string[]): void {
    // The pattern keeps an id from the request from being used as a path, and `force` lets a file
    // that is gone already pass.
    const listed = new Set(this.#listedFiles().map(({ sha256 }) => sha256));
    for (const id of ids)
      if (isUploadId(id) && !listed.has(id)) rmSync(join(this.#options.folder, id), { force: true });
  }

  /** A listing is numbered first, and stays only if `fill` takes it. */
  #list(kind: string, fill: (number: number) => void): void {
    // Whatever `fill` throws leaves the transaction and undoes the insert, so the checks in `fill`
    // may come after the row was numbered.
    this.#database.transaction(() => {
      fill(
        Number(
          this.#database.prepare("INSERT INTO shared_listings (kind, item) VALUES (?, '')").run(kind).lastInsertRowid,
        ),
      );
    })();
  }

  /**
   * A row that `#list` has numbered but not filled yet is passed over; it has no JSON to parse.
   */
  #listings<Item>(kind: string): readonly Listing<Item>[] {
    const rows = this.#database
      .prepare("SELECT * FROM shared_listings WHERE kind = ? AND item != '' ORDER BY number")
      .all(kind);
    return (rows as Listing<string>[]).map(({ number, pack, item }) => ({ number, pack, item: JSON.parse(item) }));
  }

  /**
   * The source for both serving and deleting: a file that is missing here isn't found by its
   * address, and `discard` may delete it.
   */
  #listedFiles() {
    return [...this.luts.map(({ url: path, sha256 }) => ({ path, sha256 })), ...filesOf(this.backgrounds)];
  }

  /**
   * Takes the first pack with fewer than 128 items and room within 512 MiB, so gaps left by
   * removals fill up again. With 500 MiB in pack 1, a background of 20 MiB would make 520 and goes
   * on to pack 2.
   */
  #packWithRoom(bytes: number): number {
    const listings = this.#listings<SharedBackground>('background');
    for (let pack = 1; ; pack += 1) {
      const items = listings.filter((listing) => listing.pack === pack).map(({ item }) => item);
      if (items.length < 128 && filesOf(items).reduce((sum, { size }) => sum + size, bytes) <= 512 * 2 ** 20)
        return pack;
    }
  }

  /** By the clock at least, so that it also rises for those who knew this service before it was restored. */
  #raiseVersion(pack: number): void {
    // With version 1000 stored and the clock at 1700, the version becomes 1700; a second change in
    // the same second makes it 1701.
    this.#database
      .prepare(
        'INSERT INTO shared_packs VALUES (?, ?) ON CONFLICT DO UPDATE SET version = MAX(version + 1, excluded.version)',
      )
      .run(pack, Math.floor(this.#options.now() / 1000));
  }

  /**
   * An id of the wrong form gets the same answer as a file that was never sent or was swept away.
   */
  #uploaded(id: string): Buffer {
    const file = join(this.#options.folder, id);
    if (!isUploadId(id) || !existsSync(file)) throw new HttpRefusal(404, 'The upload is gone. Send the file again.');
    return readFileSync(file);
  }

  /**
   * Goes by age alone; `discard` then spares the listed files and whatever isn't named like an
   * upload.
   */
  #sweep(): void {
    const { folder, now } = this.#options;
    this.discard(readdirSync(folder).filter((id) => statSync(join(folder, id)).mtimeMs < now() - UNTAKEN_MS));
  }
}

/**
 * Lower case only, as `digest('hex')` writes it: 64 digits for 256 bits.
 */
const isUploadId = (id: string) => /^[0-9a-f]{64}$/.test(id);

/** A client's check speaks to the administrator in its own words. */
function refusing<T>(check: () => T): T {
  try {
    return check();
  } catch (problem) {
    throw new HttpRefusal(400, problem instanceof Error ? problem.message : 'This file can’t be read.');
  }
}
