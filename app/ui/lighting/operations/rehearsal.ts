import { steady } from '../../../shared/keep.ts';
import { programState } from '../../program/model/derived.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { songPage } from '../../queue/model/song-lines.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';

/** Unlike a click in the rundown, it doesn't bring cleared graphics back: that would change Program. */
export const selectRehearsalCue: Operation<[id: string]> = (state, _, selectedCueId) => ({
  state: { ...state, queue: { ...state.queue, selectedCueId, selectedSongLineOffset: 0 } },
});

/** The selected cue as the audience would see it, with nothing held back. */
export const rehearsalPresentation = steady((state: State): ProgramState => {
  const { queue, program } = state;
  return {
    ...programState(state),
    cue: songPage(selectedCue(queue), queue.selectedSongLineOffset, queue.linesPerScroll),
    masterEffects: program.previewMasterEffects,
    streamClean: false,
    blackout: false,
    graphicsCleared: false,
  };
});
