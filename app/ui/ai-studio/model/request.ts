/**
 * Lists the kinds of media and the sizes and lengths offered for them. `MediaKind` is derived from
 * this array, so a kind added here must also get an entry in each table typed as a full record of
 * kinds.
 */
export const mediaKinds = ['image', 'background', 'animation', 'video'] as const;

export type MediaKind = (typeof mediaKinds)[number];

const stillSizes = { '1536x1024': 'Wide 16:9', '1024x1024': 'Square', '1024x1536': 'Vertical' };
const videoSizes = { '1280x720': 'Landscape 720p', '720x1280': 'Vertical 720p' };

/** Pixels, and their name. */
export const sizesOf = (kind: MediaKind): Readonly<Record<string, string>> =>
  kind === 'video' ? videoSizes : stillSizes;

/** Seconds. */
export const videoLengths: readonly number[] = [4, 8, 12];

export const NO_VIDEO_CREATION =
  'Video creation is unavailable. The provider has retired its video service. Choose a Shared Gallery background or import a video.';
