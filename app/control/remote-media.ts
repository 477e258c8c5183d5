/*
 * Stores uploaded media in one folder, each file with a JSON record beside it. An upload goes
 * through `begin`, numbered parts and `finish`; meanwhile its bytes lie in a `.partial` file, and
 * an entry in memory holds the running hash, the first bytes and the counters. `handle` queues
 * these requests, so each sees the state left by the one before. Listing and lookup by address go
 * by the records, which are written last, so an unfinished upload does not show up. Finished files
 * outlive a restart, open uploads do not.
 */
import { createHash, type Hash } from 'node:crypto';
import { type FileHandle, mkdir, open, readdir, readFile, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { writeWholeFile } from '../files/whole-file.ts';
import { isRecordOf, isText, isTextLike, isTextUpTo, isWholeWithin, readAs } from '../shared/check.ts';
import { inTurn } from '../shared/in-turn.ts';
import type { Loose } from '../shared/record.ts';
import { Refusal, refuseUnless } from '../shared/refusal.ts';
import {
  isRemoteMediaSize,
  isRemoteMediaType,
  MEDIA_PART_BYTES,
  type RemoteMediaAsset,
  type RemoteMediaFile,
  remoteMediaTypes,
} from '../shared/remote-relay.ts';
import { beginsAs, HEAD_BYTES } from './media-signatures.ts';

const MOST_OPEN = 2;
const MOST_LISTED = 500;

type Announced = Pick<RemoteMediaFile, 'id' | 'name' | 'contentType' | 'size'>;

/**
 * `received` is both the count of bytes taken and the offset in the file where the next part goes.
 */
type Upload = {
  readonly file: Announced;
  readonly partial: FileHandle;
  readonly digest: Hash;
  head: Uint8Array;
  received: number;
  nextPart: number;
};

/**
 * The ID becomes part of file names, so this strict form also keeps dots and separators out of the
 * path.
 */
const isUploadId = isTextLike(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i);
const announced = { id: isUploadId, name: isTextUpTo(200), contentType: isRemoteMediaType, size: isRemoteMediaSize };
const isAnnounced = isRecordOf<Announced>(announced);
const isAsset = isRecordOf<RemoteMediaAsset>({
  ...announced,
  key: isText,
  url: isText,
  sha256: isText,
  uploadedAt: isText,
});

/**
 * The name given by the sender plays no part in the path; it is only kept in the record.
 */
const fileNameOf = ({ id, contentType }: Announced): string => `${id}.${remoteMediaTypes[contentType]}`;

/** Keeps the files that phones send to this computer. A file has a record only once it is whole and what it says. */
export class RemoteMedia {
  readonly #folder: string;
  readonly #origin: string;
  readonly #uploads = new Map<string, Upload>();
  readonly #inTurn = inTurn();

  constructor(folder: string, origin: string) {
    this.#folder = folder;
    this.#origin = origin;
  }

  /**
   * A missing record and one that is not JSON both count as no record. The ID inside must equal
   * the one asked for, which matters on a disk that ignores case: there, an ID in other letters
   * would open the same file.
   */
  async meta(id: unknown): Promise<RemoteMediaAsset | undefined> {
    refuseUnless(isUploadId(id), 'Invalid upload ID');
    const record: unknown = await readFile(this.#path(`${id}.json`), 'utf8')
      .then(JSON.parse)
      .catch(() => undefined);
    const asset = readAs(isAsset, record);
    return asset?.id === id ? asset : undefined;
  }

  /** One request after the other: a part must not overtake the one before it on its way to the disk. */
  handle(request: Loose): Promise<unknown> {
    return this.#inTurn(() => this.#handle(request));
  }

  /**
   * Query and fragment are ignored, but origin and path must equal the recorded URL, so `.jpg`
   * finds nothing for a stored PNG. Text that is no URL at all makes the call reject.
   */
  async fileForUrl(address: string): Promise<string | undefined> {
    const { origin, pathname } = new URL(address);
    const [, id] = /^\/remote-media\/([0-9a-f-]{36})\.\w+$/.exec(pathname) ?? [];
    const asset = origin === this.#origin && isUploadId(id) ? await this.meta(id) : undefined;
    return asset?.url === origin + pathname ? this.#path(fileNameOf(asset)) : undefined;
  }

  /** Also when the page goes: it would never finish or abort what it has begun. */
  async close(): Promise<void> {
    // Each abort waits its turn behind the requests already queued, and one that fails does not
    // hold up the others.
    await Promise.all([...this.#uploads.keys()].map((id) => this.handle({ op: 'abort', id }).catch(() => {})));
  }

  async #handle({ op, id, file, part, bytes }: Loose): Promise<unknown> {
    await mkdir(this.#folder, { recursive: true, mode: 0o700 });
    if (op === 'list') return { assets: await this.#list() };
    if (!isUploadId(id)) throw new Refusal('Invalid upload ID');
    if (op === 'remove') return this.#remove(id);
    if (op === 'begin') return this.#begin(id, file);
    // What follows needs an open upload, so even an `abort` is refused for an ID that has none.
    const upload = this.#uploads.get(id);
    if (!upload) throw new Refusal('Upload is not open');
    if (op === 'finish') return { asset: await this.#finish(upload) };
    if (op === 'part') await this.#append(upload, part, bytes);
    else if (op === 'abort') await this.#abort(id);
    else throw new Refusal('Invalid upload action');
    return { ok: true };
  }

  async #list(): Promise<readonly RemoteMediaAsset[]> {
    const ids = (await readdir(this.#folder)).map((name) => /^(.*)\.json$/.exec(name)?.[1]).filter(isUploadId);
    const assets: RemoteMediaAsset[] = [];
    // An ID without a usable record becomes an empty array here and adds nothing to the list.
    for (const id of ids) assets.push(...[(await this.meta(id)) ?? []].flat());
    // ISO times in UTC sort as text in the order of time. Newest come first, so the limit cuts off
    // the oldest.
    return assets.sort((one, other) => other.uploadedAt.localeCompare(one.uploadedAt)).slice(0, MOST_LISTED);
  }

  async #remove(id: string) {
    const asset = await this.meta(id);
    if (!asset) throw new Refusal('Upload not found');
    // The record goes last: if deleting the data fails, `remove` still finds the record and can be
    // asked again.
    for (const name of [fileNameOf(asset), `${id}.json`]) await rm(this.#path(name), { force: true });
    return { ok: true };
  }

  async #begin(id: string, file: unknown) {
    if (!isAnnounced(file) || file.id !== id) throw new Refusal('Invalid uploaded file');
    const asset = await this.meta(id);
    // A sender that begins a finished file again gets its asset back and need not send the bytes.
    // The size on disk is compared too, because a record alone does not prove that its data is
    // still there.
    if (asset?.size === file.size && asset.contentType === file.contentType) {
      const onDisk = await stat(this.#path(fileNameOf(asset))).catch(() => undefined);
      if (onDisk?.size === file.size) return { asset };
    }
    // Must come before the count. With A and B open, a new `begin` for A first drops the old A,
    // leaving one open, and is accepted.
    await this.#abort(id);
    refuseUnless(this.#uploads.size < MOST_OPEN, 'Wait for another upload to finish');
    const partial = await open(this.#path(`${id}.partial`), 'w');
    const digest = createHash('sha256');
    this.#uploads.set(id, { file, partial, digest, head: new Uint8Array(), received: 0, nextPart: 0 });
    return { ok: true };
  }

  async #append(upload: Upload, part: unknown, bytes: unknown): Promise<void> {
    if (!(bytes instanceof Uint8Array)) throw new Refusal('Invalid upload bytes');
    // With 40 bytes announced and 30 received, at most 10 more fit. Once all have arrived the
    // upper bound is 0, and no further part is taken.
    const fits = isWholeWithin(1, Math.min(MEDIA_PART_BYTES, upload.file.size - upload.received));
    refuseUnless(part === upload.nextPart && fits(bytes.length), 'Invalid upload part');
    // A write may take fewer bytes than it was offered, so the loop goes on from where it stopped.
    // The counters move only after the whole part is written; a part that failed can therefore be
    // sent again under the same number and overwrites the same place.
    for (let done = 0; done < bytes.length; ) {
      const writing = upload.partial.write(bytes, done, bytes.length - done, upload.received + done);
      const written = (await writing.catch(() => undefined))?.bytesWritten;
      if (!written) throw new Refusal('Upload disk write failed');
      done += written;
    }
    if (part === 0) upload.head = Uint8Array.from(bytes.subarray(0, HEAD_BYTES));
    upload.digest.update(bytes);
    upload.received += bytes.length;
    upload.nextPart += 1;
  }

  /**
   * Works without an open upload too, and then just deletes a partial file left by an earlier run.
   * The entry goes first, so its place is free even if closing fails.
   */
  async #abort(id: string): Promise<void> {
    const upload = this.#uploads.get(id);
    this.#uploads.delete(id);
    await upload?.partial.close();
    await rm(this.#path(`${id}.partial`), { force: true }).catch(() => {});
  }

  async #finish({ file, partial, digest, head, received }: Upload): Promise<RemoteMediaAsset> {
    const { id, size, contentType } = file;
    // Both checks come before anything is changed, so after a refusal the upload is still open and
    // can be continued or aborted.
    refuseUnless(received === size, 'Upload is incomplete');
    refuseUnless(beginsAs(contentType, head), 'Uploaded file signature is invalid');
    // Flushes the data to disk before the file gets its final name.
    await partial.sync();
    await partial.close();
    this.#uploads.delete(id);
    const asset: RemoteMediaAsset = {
      key: `remote:${id}`,
      id,
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it replaces
      name: file.name.replace(/[\x00-\x1f<>:"/\\|?*]/g, '_'),
      size,
      contentType,
      url: `${this.#origin}/remote-media/${fileNameOf(file)}`,
      sha256: digest.digest('hex'),
      uploadedAt: new Date().toISOString(),
    };
    // Renamed before the record is written: a stop in between leaves data that no lookup finds,
    // rather than a record that points to nothing.
    await rename(this.#path(`${id}.partial`), this.#path(fileNameOf(file)));
    await writeWholeFile(this.#path(`${id}.json`), JSON.stringify(asset));
    return asset;
  }

  #path(name: string): string {
    return join(this.#folder, name);
  }
}
