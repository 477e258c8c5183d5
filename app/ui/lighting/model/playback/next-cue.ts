import type { LightingCue, LightingCueList } from '../../../../shared/lighting/collections.ts';
import { runsByItself } from '../../../../shared/lighting/cue-timeline.ts';
import { placeOf } from '../../../../shared/lighting/places.ts';
import type { LightingPlaybackState } from '../../../../shared/lighting/protocol.ts';
import type { LightingShow } from '../../../../shared/lighting/show.ts';

type Played = Pick<LightingPlaybackState, 'places'> | undefined;
type NextCue = { readonly list: LightingCueList; readonly cue: LightingCue };

/** The one behind the last that the list has played. */
export const cueAfter = (list: LightingCueList, playback: Played): LightingCue | undefined =>
  list.cues[placeOf(playback, list.id) + 1];

/**
 * What GO plays. After the last scene of a song that was chosen for it, that is the next cue of the list that was stepped
 * before: the service goes on, and nobody has to choose its list again.
 */
export function nextCue(
  { cueLists }: Pick<LightingShow, 'cueLists'>,
  playback: Played,
  chosenId: string,
): NextCue | undefined {
  const nextOf = (listId: string): NextCue | undefined => {
    const list = cueLists.find(({ id }) => id === listId);
    const cue = list && cueAfter(list, playback);
    return cue && { list, cue };
  };
  const chosen = cueLists.find(({ id }) => id === chosenId);
  const next = nextOf(chosenId);
  if (next || !chosen || !runsByItself(chosen)) return next;
  const stepped = playback?.places.findLast(([id]) => cueLists.some((list) => list.id === id && !runsByItself(list)));
  return stepped && nextOf(stepped[0]);
}

/** Until the operator chooses another one: the service waits for GO, and the songs before it don't. */
export const firstListOfGo = ({ cueLists }: Pick<LightingShow, 'cueLists'>): string =>
  (cueLists.find((list) => list.cues.length > 0 && !runsByItself(list)) ?? cueLists[0])?.id ?? '';
