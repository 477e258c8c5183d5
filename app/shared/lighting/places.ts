// Each cue list keeps its place until it is released: after a scene or another list, GO goes on from there.
import type { LightingEngineCommand, LightingPlaybackState } from './protocol.ts';
import type { LightingShow } from './show.ts';

/** By list: the index of the last cue that it has played. */
export type Places = ReadonlyMap<string, number>;

type CueCommand = Extract<LightingEngineCommand, { type: 'cue' }>;

const cuesOf = ({ cueLists }: Pick<LightingShow, 'cueLists'>, listId: string) =>
  cueLists.find(({ id }) => id === listId)?.cues ?? [];

/** -1 for a list that begins with its first cue. */
export const placeOf = (playback: Pick<LightingPlaybackState, 'places'> | undefined, listId: string): number =>
  playback?.places.find(([id]) => id === listId)?.[1] ?? -1;

/** The index that a command asks for, whether or not the list has such a cue. */
export function wantedCue(place: number, operation: unknown, index: unknown): unknown {
  if (operation === 'go') return place + 1;
  if (operation === 'back') return Math.max(0, place - 1);
  return operation === 'jump' ? index : undefined;
}

/** Whether a cue comes, as far as the last report tells. */
export function bringsCue(
  show: LightingShow,
  playback: LightingPlaybackState | undefined,
  { listId, operation, index }: CueCommand,
): boolean {
  const wanted = wantedCue(placeOf(playback, listId), operation, index);
  return typeof wanted === 'number' && cuesOf(show, listId)[wanted] !== undefined;
}

/** After an edit, a list stands at the last cue of those that it had played and that are still there. */
export function placesAfterEdit(before: LightingShow, show: LightingShow, places: Places): Places {
  const kept = [...places].flatMap(([listId, index]) => {
    const cues = cuesOf(show, listId);
    const last = cuesOf(before, listId)
      .slice(0, index + 1)
      .findLast(({ id }) => cues.some((cue) => cue.id === id));
    return last ? [[listId, cues.findIndex(({ id }) => id === last.id)] as const] : [];
  });
  return new Map(kept);
}
