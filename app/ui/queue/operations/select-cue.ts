import type { Operation } from '../../shell/operation.ts';
import type { Cue } from '../model/cue.ts';
import { activeCues, selectedCue, withCueSelected } from '../model/playlists.ts';

/** Puts a cue into Preview, and changes nothing on Program. */
export const selectCue: Operation<[cue: Cue]> = ({ queue, program, workspace, ...others }, _, cue) => ({
  state: {
    ...others,
    queue: {
      ...queue,
      selectedCueId: cue.id,
      lastSelectedCue: selectedCue(queue),
      selectedSongLineOffset: 0,
    },
    program: { ...program, isChosenAnew: true },
    workspace: {
      ...workspace,
      hiddenWindows: [...workspace.hiddenWindows.filter((id) => id !== 'live-text'), 'live-text'],
      minimizedWindows: workspace.minimizedWindows.filter((id) => id !== 'live-text'),
    },
  },
  say: `${cue.title} loaded in Preview`,
});

/** Only moves the selection: cleared graphics and an open Quick Edit stay as they are. */
export const setSelectedCueId: Operation<[id: string]> = (state, _, id) => ({
  state: { ...state, queue: withCueSelected(state.queue, id) },
});

/** The next or the previous cue into Preview; behind the last comes the first. In layer mode Preview shows no cue. */
export const stepCue: Operation<[direction: 1 | -1]> = (state, moment, direction) => {
  if (state.program.liveTabMode === 'layer') return { say: 'Switch to Playlist first' };
  const cues = activeCues(state.queue);
  const position = cues.indexOf(selectedCue(state.queue));
  const cue = cues[(position + direction + cues.length) % cues.length];
  return position >= 0 && cue ? selectCue(state, moment, cue) : {};
};

/** Back to the cue that was in Preview before; a second time returns. */
export const undoCueSelection: Operation = (state) => {
  const { program, queue } = state;
  const cue = activeCues(queue).find(({ id }) => id === queue.lastSelectedCue?.id);
  if (!cue) return { say: 'Nothing to undo yet' };
  return {
    state: {
      ...state,
      queue: { ...withCueSelected(queue, cue.id), lastSelectedCue: selectedCue(queue) },
      program: { ...program, isChosenAnew: true },
    },
    say: `${cue.title} restored to Preview`,
  };
};
