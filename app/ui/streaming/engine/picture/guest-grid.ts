/*
 * Guest calls become tiles painted over a picture. `guestStage` reduces the calls to those that
 * are live and have a stream. `paintGuestGrid` then divides the canvas into cells and moves the
 * origin to each in turn, so that `paintTile` and `writeName` reckon from the corner of their own
 * tile. Nothing is kept between two paintings: sizes are worked out anew from the canvas and the
 * number of guests.
 */
import type { Brush } from '../../../program/looks/brush.ts';
import { quickToDraw } from '../../../program/media/quick-frames.ts';
import { isLiveTrack } from '../../../shell/engine/live-track.ts';
import { hasFrame } from '../../../video/engine/live-frames.ts';
import { treatmentOf } from '../../../video/model/treatment.ts';
import type { GuestLayout } from '../../model/guests.ts';
import type { GuestCall } from '../guests/guest-room-sight.ts';

export type GuestStageEntry = {
  readonly id: string;
  readonly name: string;
  readonly video: HTMLVideoElement;
  readonly stream: MediaStream;
  readonly surface?: HTMLCanvasElement;
  /** They are cut out, and Program shows around them. */
  readonly transparent: boolean;
};

/** Those who are on air. */
export const guestStage = (calls: readonly GuestCall[]): readonly GuestStageEntry[] =>
  calls.flatMap(({ member: { id, name }, live, video, stream, surface, colors: { removal } }) =>
    live && stream ? [{ id, name, video, stream, surface, transparent: !!treatmentOf({ removal }) }] : [],
  );

/** Of the picture's height. */
const STRIP = 0.36;
/** The height of a guest's name, of their tile's. */
const NAME = 0.05;
/** Of the picture's height: what is smaller, nobody reads on a phone. */
const LEAST_NAME = 0.03;
const FACE = '"Inter Variable", sans-serif';

const isThere = ({ stream }: GuestStageEntry) => stream.getTracks().some(({ readyState }) => readyState === 'live');

/** Tiles that stay empty show what lies beneath. */
export function paintGuestGrid(context: Brush, entries: readonly GuestStageEntry[], layout: GuestLayout): void {
  // Sorted out before the cells are counted, so a guest whose tracks have all ended leaves no gap.
  // One live track is enough, even if it is sound.
  const guests = entries.filter(isThere);
  if (guests.length === 0) return;
  const { canvas } = context;
  // Five guests give ceil(√5) = 3 columns and ceil(5 / 3) = 2 rows, with the sixth cell left
  // empty.
  const columns = Math.ceil(Math.sqrt(guests.length));
  const area = canvas.height * (layout === 'strip' ? STRIP : 1);
  const [width, height] = [canvas.width / columns, area / Math.ceil(guests.length / columns)];
  for (const [at, guest] of guests.entries()) {
    context.save();
    // A strip sits at the foot: on a canvas 1080 high it is 388.8 high and starts at 691.2. For
    // the grid the area is the whole height, so the offset is 0.
    context.translate((at % columns) * width, canvas.height - area + Math.floor(at / columns) * height);
    paintTile(context, guest, width, height);
    context.restore();
  }
}

function paintTile(context: Brush, guest: GuestStageEntry, width: number, height: number): void {
  const { name, video, stream, surface, transparent } = guest;
  context.fillStyle = '#08101c';
  if (!transparent) context.fillRect(0, 0, width, height);
  const isSeen = hasFrame(video) && stream.getVideoTracks().some(isLiveTrack);
  // Without a picture the tile lends its own shape, so nothing is divided by the size of a video
  // that has none.
  const shape = isSeen ? { width: video.videoWidth, height: video.videoHeight } : { width, height };
  // The smaller ratio shows the picture whole, at least 4 pixels from each edge. A 1280 × 720
  // video in a 640 × 360 tile is scaled by 352 / 720, to about 626 × 352.
  const scale = Math.min((width - 8) / shape.width, (height - 8) / shape.height);
  const [wide, high] = [shape.width * scale, shape.height * scale];
  const [left, top] = [(width - wide) / 2, (height - high) / 2];
  if (isSeen) context.drawImage(surface ?? quickToDraw(video) ?? video, left, top, wide, high);
  else {
    context.fillStyle = '#8acbdb';
    context.font = `${0.12 * height}px ${FACE}`;
    context.fillText('Camera off', left + NAME * height, height / 2, wide - 2 * NAME * height);
  }
  writeName(
    context,
    name,
    { left, bottom: top + high, wide },
    Math.max(LEAST_NAME * context.canvas.height, NAME * height),
  );
}

/** Low on the picture, where the guest's shoulder is. */
function writeName(
  context: Brush,
  name: string,
  { left, bottom, wide }: { readonly left: number; readonly bottom: number; readonly wide: number },
  size: number,
): void {
  const gap = 0.6 * size;
  context.font = `600 ${size}px ${FACE}`;
  // Four gaps are taken off: two outside the plate and two inside it. The plate thus ends at least
  // one gap before the picture's right edge, and a longer name is squeezed into `length`.
  const length = Math.min(context.measureText(name).width, wide - 4 * gap);
  context.fillStyle = 'rgba(5,12,24,.82)';
  context.fillRect(left + gap, bottom - gap - 1.7 * size, length + 2 * gap, 1.7 * size);
  context.fillStyle = '#fff';
  context.fillText(name, left + 2 * gap, bottom - gap - 0.52 * size, length);
}
