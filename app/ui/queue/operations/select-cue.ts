import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { Cue } from '../model/cue.ts';
import { activeCues, selectedCue, withCueSelected } from '../model/playlists.ts';

/** By somebody's choice: "Undo" returns to the cue before, and the next TAKE begins this one anew. */
export const withCueChosen = (state: State, id: string): State => ({
  ...state,
  queue: { ...withCueSelected(state.queue, id), lastSelectedCue: selectedCue(state.queue) },
  program: { ...state.program, isChosenAnew: true },
});

/** Puts a cue into Preview, at its first line, and changes nothing on Program. */
export const selectCue: Operation<[cue: Cue]> = (state, _, cue) => {
  const { queue, workspace, ...others } = withCueChosen(state, cue.id);
  return {
    state: {
      ...others,
      queue: { ...queue, selectedSongLineOffset: 0 },
      workspace: {
        ...workspace,
        hiddenWindows: [...workspace.hiddenWindows.filter((id) => id !== 'live-text'), 'live-text'],
        minimizedWindows: workspace.minimizedWindows.filter((id) => id !== 'live-text'),
      },
    },
    say: `${cue.title} loaded in Preview`,
  };
};

/** Only moves the selection: cleared graphics and an open Quick Edit stay as they are. */
export const setSelectedCueId: Operation<[id: string]> = (state, _, id) => ({ state: withCueChosen(state, id) });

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
  const cue = activeCues(state.queue).find(({ id }) => id === state.queue.lastSelectedCue?.id);
  if (!cue) return { say: 'Nothing to undo yet' };
  return { state: withCueChosen(state, cue.id), say: `${cue.title} restored to Preview` };
};
