import { Refusal } from '../../../shared/refusal.ts';
import { type LibraryItem, phoneCueId } from '../../library/model/library-item.ts';
import { NO_LYRICS_YET } from '../../library/model/song-pack.ts';
import { withPassage } from '../../library/operations/passages.ts';
import { type Cue, cueAccentColors } from '../../queue/model/cue.ts';
import { activeCues, withActiveCues } from '../../queue/model/playlists.ts';
import { withCueChosen } from '../../queue/operations/select-cue.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';

export function mustAllowPreview(state: State): void {
  if (!isTabShown(state.workspace, 'library')) throw new Refusal('Enable Library on the computer first');
  mustBeInPlaylist(state);
}

/** In layer mode Preview shows no cue, and leaving that mode would take the layers off Program. */
export function mustBeInPlaylist({ program }: State): void {
  if (program.liveTabMode === 'layer') throw new Refusal('Switch to Playlist first');
}

/**
 * Into the playlist and Preview. Somebody has to TAKE it. One that is listed stays as it was prepared there, and gets its
 * words if it still waits for them.
 */
export const previewFromRemote: Operation<[cue: Cue]> = (state, _, cue) => {
  mustAllowPreview(state);
  const before = activeCues(state.queue);
  const isListed = before.some(({ id }) => id === cue.id);
  const withWords = (one: Cue): Cue =>
    one.id === cue.id && one.content === NO_LYRICS_YET ? { ...one, content: cue.content } : one;
  const cues = isListed ? before.map(withWords) : [...before, cue];
  const chosen = withCueChosen({ ...state, queue: withActiveCues(state.queue, cues) }, cue.id);
  return {
    state: { ...chosen, queue: { ...chosen.queue, selectedSongLineOffset: 0 } },
    say: `${cue.title} loaded in Preview from Remote; Take separately`,
  };
};

export const previewLibraryItem: Operation<[item: LibraryItem]> = (
  state,
  moment,
  { id, name, type, detail, content },
) =>
  previewFromRemote(state, moment, {
    id: phoneCueId(id),
    label: 'Library',
    accent: cueAccentColors[type],
    title: name,
    content,
    reference: detail,
    type,
  });

/** The Bible tools show it too. */
export const previewPassage: Operation<[passage: Cue]> = (state, moment, passage) =>
  previewFromRemote(withPassage(state, passage), moment, passage);
