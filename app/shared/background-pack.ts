import { isListOf, isOneOf, isRecordOf, isText, isTextLike, isTextUpTo, isWholeWithin } from './check.ts';
import { asRecord } from './record.ts';
import { Refusal } from './refusal.ts';

export const MIB = 1024 * 1024;
export const BACKGROUNDS_PATH = '/shared-backgrounds/';

/** Begins the key of a background that an administrator has published. All others are loops of 8 seconds. */
export const PUBLISHED_KEY = '900-shared-';

/** A looping video that every account may use, with its poster. */
export type SharedBackground = {
  readonly key: string;
  readonly url: string;
  readonly poster: string;
  readonly name: string;
  readonly collection: string;
  readonly contentType: 'video/mp4';
  readonly size: number;
  readonly posterSize: number;
  readonly sha256: string;
  readonly posterSha256: string;
};

/** Backgrounds that the service publishes beside the shipped ones. */
export type BackgroundPack = {
  readonly id: string;
  readonly name: string;
  readonly version: number;
  readonly items: readonly SharedBackground[];
};

export type BackgroundPackStatus = {
  /** Shipped and downloaded ones together. */
  readonly count: number;
  /** The last check succeeded. */
  readonly online: boolean;
  /** `count`: its new or changed backgrounds. `bytes`: of the whole pack. */
  readonly available: readonly {
    readonly id: string;
    readonly name: string;
    readonly count: number;
    readonly bytes: number;
  }[];
  readonly progress?: { readonly id: string; readonly name: string; readonly done: number; readonly total: number };
  /** Why the last download failed; else empty. */
  readonly error: string;
};

export type BackgroundFile = { readonly path: string; readonly size: number; readonly sha256: string };

/** Of each background the video, then the poster. */
export function filesOf(items: readonly SharedBackground[]): readonly BackgroundFile[] {
  return items.flatMap(({ url, size, sha256, poster, posterSize, posterSha256 }) => [
    { path: url, size, sha256 },
    { path: poster, size: posterSize, sha256: posterSha256 },
  ]);
}

export const bytesOf = ({ items }: BackgroundPack): number => filesOf(items).reduce((sum, { size }) => sum + size, 0);

const isDigest = isTextLike(/^[0-9a-f]{64}$/);

const hasBackgroundFields = isRecordOf<SharedBackground>({
  key: isTextLike(/^\d{2,3}-[a-z0-9-]{1,100}$/),
  url: isText,
  poster: isText,
  name: isTextUpTo(120),
  collection: isTextUpTo(100),
  contentType: isOneOf(['video/mp4']),
  size: isWholeWithin(100, 32 * MIB),
  posterSize: isWholeWithin(100, 2 * MIB),
  sha256: isDigest,
  posterSha256: isDigest,
});

/** Its addresses follow from its key: they become names of files on this computer. */
const isSharedBackground = (value: unknown): value is SharedBackground =>
  hasBackgroundFields(value) &&
  value.url === `${BACKGROUNDS_PATH}${value.key}.mp4` &&
  value.poster === `${BACKGROUNDS_PATH}${value.key}.jpg`;

export const isCatalog = isListOf(isSharedBackground);

const isPackHead = isRecordOf<Omit<BackgroundPack, 'items'>>({
  id: isTextLike(/^[a-z0-9][a-z0-9-]{0,79}$/),
  name: isTextUpTo(120),
  version: isWholeWithin(1, Number.MAX_SAFE_INTEGER),
});

const repeats = (names: readonly string[]): boolean => new Set(names).size < names.length;

export function packValid(value: unknown): BackgroundPack {
  const { items } = asRecord(value);
  if (!isPackHead(value) || !Array.isArray(items) || items.length < 1 || items.length > 128) {
    throw new Refusal('Invalid background pack');
  }
  if (!isCatalog(items) || repeats(items.map(({ key }) => key))) throw new Refusal('Invalid background asset');
  const pack = { ...value, items };
  if (bytesOf(pack) > 512 * MIB) throw new Refusal('Background pack too large');
  return pack;
}

/** The packs of the service's list. One bad pack spoils the whole list. */
export function readPackManifest(manifest: unknown): readonly BackgroundPack[] {
  const { schema, packs: listed } = asRecord(manifest);
  if (schema !== 1 || !Array.isArray(listed) || listed.length > 64) throw new Refusal('Invalid background pack');
  const packs = listed.map(packValid);
  if (repeats(packs.map(({ id }) => id))) throw new Refusal('Duplicate pack');
  if (repeats(packs.flatMap(({ items }) => items.map(({ key }) => key)))) throw new Refusal('Duplicate background');
  return packs;
}
