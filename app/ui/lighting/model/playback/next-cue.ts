import type { LightingCue, LightingCueList } from '../../../../shared/lighting/collections.ts';
import { runsByItself } from '../../../../shared/lighting/cue-timeline.ts';
import { placeOf } from '../../../../shared/lighting/places.ts';
import type { LightingPlaybackState } from '../../../../shared/lighting/protocol.ts';
import type { LightingShow } from '../../../../shared/lighting/show.ts';

type NextCue = { readonly list: LightingCueList; readonly cue: LightingCue };

/**
 * What GO plays. After the last scene of a song that runs by itself, that is the next cue of the list that was stepped
 * before it: the service goes on, and nobody has to choose its list again.
 */
export function nextCue(
  { cueLists }: Pick<LightingShow, 'cueLists'>,
  playback: Pick<LightingPlaybackState, 'places'> | undefined,
  chosenId: string,
): NextCue | undefined {
  const nextOf = (listId: string): NextCue | undefined => {
    const list = cueLists.find(({ id }) => id === listId);
    const cue = list?.cues[placeOf(playback, listId) + 1];
    return list && cue && { list, cue };
  };
  const chosen = cueLists.find(({ id }) => id === chosenId);
  const next = nextOf(chosenId);
  if (next || !chosen || !runsByItself(chosen)) return next;
  const stepped = playback?.places.findLast(([id]) => cueLists.some((list) => list.id === id && !runsByItself(list)));
  return stepped && nextOf(stepped[0]);
}
