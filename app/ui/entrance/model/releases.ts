/*
 * Supplies the text that goes with a desktop release: short notes looked up by version, and a line
 * about its signature. A release may also be the word 'loading' or 'failed', so its version can be
 * read only after a check that it is an object.
 */
import type { DesktopPlatform } from '../../../shared/desktop-downloads.ts';
import type { DownloadFeedRecord } from '../../../shared/download-feed.ts';

export type Release = DownloadFeedRecord | 'loading' | 'failed';

/** By the version of the Windows release. */
export const releaseNotes: Readonly<Record<string, readonly string[]>> = {
  '1.0.0-beta.74': [
    'Keeps the direct audio transport.',
    'Ordered master grade and LUT layers.',
    'Headphone monitoring for the stream.',
    'Audio shortcuts and mouse-wheel adjustments.',
  ],
  '1.0.0-beta.73': [
    'Native capture feeds the audio processor directly.',
    'Bounded delivery that suspends, resumes and reconnects.',
    'Drivers, routing and encoder unchanged.',
  ],
  '1.0.0-beta.72': [
    'GPU grading for layers, cameras, guests and master.',
    'Wheels, curve types and saved grades.',
    'The renderer keeps its priority.',
    'Monitoring and encoder unchanged.',
  ],
  '1.0.0-beta.71': [
    'GPU color grading.',
    'Wheels and curves with bypass, blend and copy.',
    'Graded GIFs; grades saved in projects.',
    'Encoder unchanged.',
  ],
  '1.0.0-beta.70': [
    'Audio sync delay and stereo inserts.',
    'Move and resize layers in previews.',
    'Effect groups in the programmer.',
    'Encoder unchanged; companion refreshed.',
  ],
  '1.0.0-beta.68': [
    'Edit beside Select in playlists.',
    'Fixtures in several groups; the lowest master wins.',
    'Encoder unchanged.',
  ],
  '1.0.0-beta.67': ['Send Program stands above Program.', 'Its action is unchanged.'],
  '1.0.0-beta.66': ['Bible lookup first in the Library.', 'Live keeps its background.', 'Runtime files unchanged.'],
};

/**
 * Matches beta.66 to beta.69 through the first branch and beta.70 to beta.74 through the second.
 * The anchors demand the whole version, so beta.740 doesn't match.
 */
const UNSIGNED_ON_WINDOWS = /^1\.0\.0-beta\.(6[6-9]|7[0-4])$/;

export function signingStatus(platform: DesktopPlatform, release: Release): string {
  // A Mac release counts as unsigned even while the feed is loading or has failed. On Windows the
  // version decides: beta.72 gives "Unsigned preview", while beta.75, 'loading' and 'failed' give
  // the other wording, which doesn't claim a signature.
  const isUnsigned = platform === 'mac' || (typeof release === 'object' && UNSIGNED_ON_WINDOWS.test(release.version));
  return isUnsigned ? 'Unsigned preview' : 'Signature status not published';
}
