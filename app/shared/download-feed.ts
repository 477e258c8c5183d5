import { isRecordOf, isText, isTextLike, isWholeWithin } from './check.ts';

/** What the service says of an installer's newest release. */
export type DownloadFeedRecord = {
  readonly version: string;
  /** Bytes. */
  readonly size: number;
  readonly sha256: string;
  readonly url: string;
  readonly publishedAt: string;
};

const isFeed = isRecordOf<DownloadFeedRecord>({
  version: isTextLike(/^\d+\.\d+\.\d+(-[A-Za-z0-9.-]+)?$/),
  size: isWholeWithin(2 ** 20, 2 ** 31),
  sha256: isTextLike(/^[0-9a-f]{64}$/),
  url: isText,
  publishedAt: isText,
});

/** Whole or not at all: somebody will hold a download against it. */
export function isReleaseOf(installer: { readonly url: string }, value: unknown): value is DownloadFeedRecord {
  return isFeed(value) && value.url === installer.url && Number.isFinite(Date.parse(value.publishedAt));
}
