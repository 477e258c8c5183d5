import { cueOnAir } from '../../program/model/on-air.ts';
import type { Operation } from '../../shell/operation.ts';
import { type Cue, cueAccentColors, cueLabel } from '../model/cue.ts';
import { emptyCueForm } from '../model/initial.ts';
import { activeCues, activePlaylist, selectedCue, withActiveCues } from '../model/playlists.ts';

export const updateActivePlaylistCues: Operation<[change: (cues: readonly Cue[]) => readonly Cue[]]> = (
  state,
  _,
  change,
) => ({ state: { ...state, queue: withActiveCues(state.queue, change(activeCues(state.queue))) } });

export const patchCue: Operation<[id: string, patch: Partial<Cue>]> = (state, moment, id, patch) =>
  updateActivePlaylistCues(state, moment, (cues) => cues.map((cue) => (cue.id === id ? { ...cue, ...patch } : cue)));

export const patchSelectedCue: Operation<[patch: Partial<Cue>]> = (state, moment, patch) =>
  patchCue(state, moment, selectedCue(state.queue).id, patch);

export type NewCue = Pick<Cue, 'title' | 'reference' | 'content' | 'type' | 'composition'>;

/** Adds a cue at the end of the active playlist and puts it into Preview, at its first line. */
export const addCueToPlaylist: Operation<[fields: NewCue]> = (state, { newId }, fields) => {
  const cues = activeCues(state.queue);
  const cue: Cue = {
    ...fields,
    id: newId('cue'),
    label: cueLabel(fields.type, cues.length),
    accent: cueAccentColors[fields.type],
  };
  return {
    state: {
      ...state,
      queue: {
        ...withActiveCues(state.queue, [...cues, cue]),
        selectedCueId: cue.id,
        selectedSongLineOffset: 0,
        newCue: { ...emptyCueForm, type: fields.type },
      },
    },
    say: `${cue.title} added to ${activePlaylist(state.queue)?.name ?? 'Playlist'}`,
  };
};

/**
 * Deletes a cue. Program never shows a deleted cue while there is another: the first one takes its place at once, and
 * after an undo the next TAKE brings the cue back.
 */
export const removeCueFromPlaylist: Operation<[id: string]> = (state, { now }, id) => {
  const { program, queue } = state;
  const removed = activeCues(queue).find((cue) => cue.id === id);
  const remaining = activeCues(queue).filter((cue) => cue !== removed);
  const next = removed && program.liveCue.id === id ? remaining[0] : undefined;
  return {
    state: {
      ...state,
      queue: withActiveCues(queue, remaining),
      program: next ? { ...program, ...cueOnAir(state, next, now), lastTake: null } : program,
    },
    say: `${removed?.title ?? 'Cue'} deleted from playlist`,
  };
};
