import type { SongClip } from './arrangement.ts';

/** Pixels. */
export const LANE_HEIGHT = 64;
const LEAST_ROW_HEIGHT = 96;

/** One mixer channel in the arrangement. */
export type TrackRow = {
  readonly id: string;
  readonly top: number;
  readonly height: number;
  /** Lane 0 holds what is no take. */
  readonly clips: readonly { readonly clip: SongClip; readonly lane: number }[];
  readonly takeLanes: number;
};

/** Each pass of each recording has a lane, and `liveLanes` those that are being recorded. */
export function trackRows(
  channelIds: readonly string[],
  clips: readonly SongClip[],
  liveLanes: (id: string) => number,
): readonly TrackRow[] {
  const byTrack = new Map(channelIds.map((id): [string, SongClip[]] => [id, []]));
  for (const clip of clips) byTrack.get(clip.track)?.push(clip);
  let bottom = 0;
  return [...byTrack].map(([id, own]) => {
    const lanes = new Map<string, number>();
    const placed = own.map((clip) => {
      const take = `${clip.takeGroup} ${clip.takeIndex}`;
      if (clip.takeGroup && !lanes.has(take)) lanes.set(take, lanes.size + 1);
      return { clip, lane: lanes.get(take) ?? 0 };
    });
    const height = Math.max(LEAST_ROW_HEIGHT, (lanes.size + liveLanes(id) + 1) * LANE_HEIGHT);
    bottom += height;
    return { id, top: bottom - height, height, clips: placed, takeLanes: lanes.size };
  });
}
