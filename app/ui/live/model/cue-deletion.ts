import type { Cue } from '../../queue/model/cue.ts';
import { activeCues } from '../../queue/model/playlists.ts';
import type { State } from '../../state.ts';

/** What the operator is asked: deleting what the audience reads gives it other words at once. */
export function cueDeletion({ queue, program }: Pick<State, 'queue' | 'program'>, { id, title }: Cue): string {
  const next = activeCues(queue).find((cue) => cue.id !== id);
  const isOnAir = program.liveTabMode === 'playlist' && program.liveCue.id === id;
  return `Delete cue: ${title}${isOnAir && next ? `. It is on air: ${next.title} takes its place there` : ''}`;
}
