/*
 * Lays one change at a time over a record that passes, so that a refusal comes from that change
 * alone.
 */
import { expect, test } from 'vitest';
import { desktopDownloads } from './desktop-downloads.ts';
import { isReleaseOf } from './download-feed.ts';

const { windows, mac } = desktopDownloads;
const record = {
  version: '1.2.3',
  size: 2 ** 20,
  sha256: 'a'.repeat(64),
  url: windows.url,
  publishedAt: '2026-03-01T09:00:00Z',
};

// Both ends of the size range count as inside: 2 ** 31 passes and one byte more fails. An unknown
// member such as `more` does no harm.
test.each([
  [{}, true],
  [{ size: 2 ** 31, version: '1.2.3-rc.1', more: 1 }, true],
  [{ size: 2 ** 20 - 1 }, false],
  [{ size: 2 ** 31 + 1 }, false],
  [{ size: 2 ** 20 + 0.5 }, false],
  [{ sha256: 'A'.repeat(64) }, false],
  [{ version: '1.2' }, false],
  [{ version: '1.2.3+build' }, false],
  [{ url: mac.url }, false],
  [{ publishedAt: 'soon' }, false],
])('a release with %o is shown: %s', (change, shown) => {
  expect(isReleaseOf(windows, { ...record, ...change })).toBe(shown);
});
