/*
 * Keeps downloaded background packs on the disk and merges them with the shipped backgrounds into
 * one catalog. Opening verifies the packs listed in `index.json`, a check learns what the service
 * offers, and a download adds a pack to the disk, the index and the installed list, in that order.
 * `catalog` and `status` answer at once from memory, so they show downloaded packs only after
 * `init` has finished; the asynchronous public methods wait for it themselves. Older packs stay
 * installed beside newer ones.
 */
import { createHash, randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { mkdir, readdir, realpath, rename, rm, writeFile } from 'node:fs/promises';
import { basename, join, sep } from 'node:path';
import type { Fetch } from '../origin/request-forwarder.ts';
import {
  BACKGROUNDS_PATH,
  type BackgroundFile,
  type BackgroundPack,
  type BackgroundPackStatus,
  bytesOf,
  filesOf,
  isCatalog,
  packValid,
  readPackManifest,
  type SharedBackground,
} from '../shared/background-pack.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import { DISK_FULL, fetchFile, fetchJson, isDiskFull, readBounded, refuse } from './download.ts';
import { fileMatches } from './fingerprint.ts';

type Options = {
  /** The folder of the downloaded packs. */
  readonly root: string;
  /** The list of the backgrounds that came with the program. */
  readonly catalogFile: string;
  /** Whether the service may be asked. */
  readonly enabled: boolean;
  readonly service: Fetch;
};

/**
 * `dir` is a folder name below the root, not a path.
 */
type Installed = { readonly pack: BackgroundPack; readonly dir: string };

/**
 * `wx` refuses to overwrite a file, the mode keeps it to its owner, and `flush` puts the bytes on
 * the disk before the renames that rely on them.
 */
const PRIVATE = { flag: 'wx', mode: 0o600, flush: true } as const;

/** The motion backgrounds of this computer: the shipped ones, and packs that were fetched, verified and kept. */
export class BackgroundPacks {
  readonly #options: Options;
  readonly #shipped: readonly SharedBackground[];
  /** In the order of their installation. Only verified ones. */
  #installed: readonly Installed[] = [];
  #offered: readonly BackgroundPack[] = [];
  #online = false;
  #error = '';
  /**
   * Set just while a download runs, and so also the mark that keeps a second one out.
   */
  #progress: BackgroundPackStatus['progress'];
  #opening: Promise<void> | undefined;
  #checking: Promise<BackgroundPackStatus> | undefined;

  constructor(options: Options) {
    this.#options = options;
    const shipped: unknown = JSON.parse(readFileSync(options.catalogFile, 'utf8'));
    if (!isCatalog(shipped)) throw new Error('The list of motion backgrounds is damaged. Install the program again.');
    this.#shipped = shipped;
  }

  init(): Promise<void> {
    // Callers share one promise, so the cache is verified once per instance, however many methods
    // wait for it.
    this.#opening ??= this.#verifyCache();
    return this.#opening;
  }

  /** A downloaded file's address carries its digest: a show that uses an older version of it keeps that one. */
  catalog(): readonly SharedBackground[] {
    const downloaded = this.#installed
      .flatMap(({ pack }) => pack.items)
      .map((item) => ({
        ...item,
        url: `${item.url}?background=${item.sha256}`,
        poster: `${item.poster}?background=${item.posterSha256}`,
      }));
    // A later entry replaces an earlier one with the same key. Shipped items come first and packs
    // follow in the order of installation, so the newest download wins.
    const byKey = new Map([...this.#shipped, ...downloaded].map((item) => [item.key, item]));
    return [...byKey.values()].sort((one, other) => one.key.localeCompare(other.key));
  }

  status(): BackgroundPackStatus {
    const digests = new Map(this.catalog().map(({ key, sha256 }) => [key, sha256]));
    const available = this.#offered.flatMap((pack) => {
      // Counts items that are new or differ from what the catalog shows: with only `01-water`
      // there, a pack holding `13-snow` counts 1. The bytes reported are those of the whole pack,
      // because a download fetches all its files.
      const count = pack.items.filter(({ key, sha256 }) => digests.get(key) !== sha256).length;
      return count > 0 ? [{ id: pack.id, name: pack.name, count, bytes: bytesOf(pack) }] : [];
    });
    return { count: digests.size, online: this.#online, available, progress: this.#progress, error: this.#error };
  }

  async check(): Promise<BackgroundPackStatus> {
    await this.init();
    if (!this.#options.enabled) return this.status();
    // Calls made during a check share its request and its outcome. Clearing the field lets the
    // next call ask again, after a failure too.
    this.#checking ??= this.#askService().finally(() => {
      this.#checking = undefined;
    });
    return this.#checking;
  }

  async download(packId: string): Promise<BackgroundPackStatus> {
    await this.init();
    const pack = this.#offered.find(({ id }) => id === packId);
    if (!pack) throw new Refusal('Check available backgrounds before downloading');
    // Nothing in the pack differs from the catalog, so there is nothing to fetch. This comes
    // before the progress test and succeeds even while another pack is downloading.
    if (!this.status().available.some(({ id }) => id === packId)) return this.status();
    // No await lies between this test and the line in `#install` that sets the progress, so two
    // calls can't both pass.
    if (this.#progress) throw new Refusal('A background pack is already downloading');
    await this.#install(pack);
    return this.status();
  }

  /** The downloaded file for an address. Without a digest a shipped file goes first. */
  async localFile(path: string, digest: string | null): Promise<string | undefined> {
    await this.init();
    if (digest === null && filesOf(this.#shipped).some((file) => file.path === path)) return;
    const isIt = (file: BackgroundFile) => file.path === path && (digest === null || file.sha256 === digest);
    // Searches from the newest installation back, so without a digest the latest version is found,
    // and with one the pack that holds exactly those bytes.
    const record = this.#installed.findLast(({ pack }) => filesOf(pack.items).some(isIt));
    return record && this.#cached(record.dir, path);
  }

  bundledVersion(path: string, digest: string): boolean {
    return filesOf(this.#shipped).some((file) => file.path === path && file.sha256 === digest);
  }

  /**
   * Has to end before an install begins, as it would delete that install's `pending-` folder;
   * `download` waits for `init` for this reason. The hyphen in the pattern spares `index.json`.
   */
  async #verifyCache(): Promise<void> {
    const { root } = this.#options;
    const sound: Installed[] = [];
    for (const record of readIndex(join(root, 'index.json'))) if (await this.#isSound(record)) sound.push(record);
    this.#installed = sound;
    // What a download left when the program was killed. A folder that can't be read keeps no service from starting.
    for (const name of await readdir(root).catch(() => []))
      if (/^(pending|index)-/.test(name)) await this.#remove(name);
  }

  async #isSound({ pack, dir }: Installed): Promise<boolean> {
    for (const expected of filesOf(pack.items)) {
      const file = await this.#cached(dir, expected.path);
      if (!file || !(await fileMatches(file, expected))) return false;
    }
    return true;
  }

  /** Nothing when the file is gone, or a link leads out of the folder. */
  async #cached(dir: string, path: string): Promise<string | undefined> {
    try {
      const root = await realpath(this.#options.root);
      const file = await realpath(join(root, dir, basename(path)));
      // Both paths have their links resolved, so they can be compared as text. The separator
      // matters: without it `/data/cache-old/a.mp4` would pass as lying in `/data/cache`.
      return file.startsWith(root + sep) ? file : undefined;
    } catch {
      return undefined;
    }
  }

  async #askService(): Promise<BackgroundPackStatus> {
    try {
      const manifest = await fetchJson(this.#options.service, `${BACKGROUNDS_PATH}packs.json`, 512 * 1024);
      // Assigned after the list was read and accepted, so a failed check keeps the earlier offers.
      // With version 2 installed, version 1 is dropped, while version 2 stays and `status` hides
      // it if nothing differs.
      this.#offered = readPackManifest(manifest).filter(
        ({ id, version }) => !this.#installed.some(({ pack }) => pack.id === id && pack.version > version),
      );
    } catch {
      this.#online = false;
      throw new Refusal('Could not check for background packs. Your installed backgrounds are still available.');
    }
    this.#online = true;
    return this.status();
  }

  /** Nothing of a pack counts before all of it is on the disk and the new index has taken the old one's place. */
  async #install(pack: BackgroundPack): Promise<void> {
    // A fresh folder for each install leaves the files of older versions untouched for shows that
    // still ask for them.
    const dir = randomUUID();
    const [staging, newIndex] = [`pending-${dir}`, `index-${dir}.tmp`];
    const inCache = (...names: string[]) => join(this.#options.root, ...names);
    this.#error = '';
    this.#progress = { id: pack.id, name: pack.name, done: 0, total: bytesOf(pack) };
    try {
      await mkdir(inCache(staging), { recursive: true });
      for (const file of filesOf(pack.items)) {
        // Files are fetched one after another, each held in memory and verified before it is
        // written.
        await writeFile(inCache(staging, basename(file.path)), await this.#fetchVerified(file), PRIVATE);
        this.#progress = { ...this.#progress, done: this.#progress.done + file.size };
      }
      await rename(inCache(staging), inCache(dir));
      const installed = [...this.#installed, { pack, dir }];
      await writeFile(inCache(newIndex), JSON.stringify(installed), PRIVATE);
      // The rename swaps the index in one step, so a reader finds the old list or the new one, not
      // half of either. Memory follows last, when the disk already agrees.
      await rename(inCache(newIndex), inCache('index.json'));
      this.#installed = installed;
    } catch (failure) {
      // All three names are tried, whichever step failed; a missing one is no error. The old index
      // is still in place and doesn't name `dir`.
      for (const name of [staging, dir, newIndex]) await this.#remove(name);
      this.#error = sentenceFor(failure);
      throw new Refusal(this.#error);
    } finally {
      this.#progress = undefined;
    }
  }

  async #fetchVerified({ path, size, sha256 }: BackgroundFile): Promise<Buffer> {
    const response = await fetchFile(this.#options.service, path, 120_000);
    if (!response.ok) await refuse(response, 'A background download was unavailable');
    // An answer without the header counts as fitting here, and the test of the bytes below
    // decides. A longer body is already stopped by `readBounded`, a shorter one fails the
    // comparison.
    if (Number(response.headers.get('Content-Length') ?? size) !== size) {
      await refuse(response, 'Background size differs from its manifest');
    }
    const bytes = await readBounded(response, size);
    if (bytes.length !== size || createHash('sha256').update(bytes).digest('hex') !== sha256) {
      throw new Refusal('Background verification failed');
    }
    return bytes;
  }

  #remove(name: string): Promise<void> {
    // Does not reject, so a clean-up that fails can't hide the failure that led to it.
    return rm(join(this.#options.root, name), { recursive: true, force: true }).catch(() => {});
  }
}

/** The records up to the first one that can't be read. */
function readIndex(file: string): readonly Installed[] {
  const records: Installed[] = [];
  try {
    for (const record of JSON.parse(readFileSync(file, 'utf8'))) {
      const { pack, dir } = asRecord(record);
      // `dir` becomes part of a path, so just the characters of a UUID are let through, no dots or
      // separators. A record with another name is skipped, whereas a pack that `packValid` throws
      // on ends the reading.
      if (typeof dir === 'string' && /^[0-9a-f-]{36}$/.test(dir)) records.push({ pack: packValid(pack), dir });
    }
  } catch {
    // The service offers the rest again.
  }
  return records;
}

/**
 * A refusal already carries a sentence for the user. Other failures are replaced by a general one,
 * so no system error text reaches the status.
 */
function sentenceFor(failure: unknown): string {
  if (failure instanceof Refusal) return failure.message;
  return isDiskFull(failure) ? DISK_FULL : 'Download failed. Your existing backgrounds are preserved.';
}
