import type { Shell } from '../../shell/shell.ts';
import { activeCues, withActiveCues } from '../model/playlists.ts';

/** An undo or a recall may take the selected cue away: then the first one is in Preview, from its first line. */
export function keepCueSelected(shell: Shell): () => void {
  const select = () =>
    shell.run((state) => {
      const cues = activeCues(state.queue);
      if (cues.length === 0 || cues.some(({ id }) => id === state.queue.selectedCueId)) return {};
      return { state: { ...state, queue: withActiveCues(state.queue, cues) } };
    });
  select();
  return shell.watch(({ queue }) => queue, select);
}
