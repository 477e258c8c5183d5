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
const FACE = '"Inter Variable", sans-serif';

const isThere = ({ stream }: GuestStageEntry) => stream.getTracks().some(({ readyState }) => readyState === 'live');

/** Tiles that stay empty show what lies beneath. */
export function paintGuestGrid(context: Brush, entries: readonly GuestStageEntry[], layout: GuestLayout): void {
  const guests = entries.filter(isThere);
  if (guests.length === 0) return;
  const { canvas } = context;
  const columns = Math.ceil(Math.sqrt(guests.length));
  const area = canvas.height * (layout === 'strip' ? STRIP : 1);
  const [width, height] = [canvas.width / columns, area / Math.ceil(guests.length / columns)];
  for (const [at, guest] of guests.entries()) {
    context.save();
    context.translate((at % columns) * width, canvas.height - area + Math.floor(at / columns) * height);
    paintTile(context, guest, width, height);
    context.restore();
  }
}

function paintTile(context: Brush, guest: GuestStageEntry, width: number, height: number): void {
  const { name, video, stream, surface, transparent } = guest;
  const write = (text: string, color: string, size: number, y: number) => {
    context.fillStyle = color;
    context.font = `${Math.max(12, size)}px ${FACE}`;
    context.fillText(text, 12, y, width - 24);
  };
  context.fillStyle = '#08101c';
  if (!transparent) context.fillRect(0, 0, width, height);
  if (hasFrame(video) && stream.getVideoTracks().some(isLiveTrack)) {
    const scale = Math.min((width - 8) / video.videoWidth, (height - 8) / video.videoHeight);
    const [wide, high] = [video.videoWidth * scale, video.videoHeight * scale];
    context.drawImage(surface ?? quickToDraw(video) ?? video, (width - wide) / 2, (height - high) / 2, wide, high);
  } else write('Camera off', '#8acbdb', 0.15 * height, height / 2);
  context.fillStyle = 'rgba(5,12,24,.82)';
  context.fillRect(4, height - 35, width - 8, 31);
  write(name, '#fff', Math.min(22, 0.1 * height), height - 13);
}
