import type { SectionLabel } from '../../queue/model/section-header.ts';
import { jumpToSongSection } from '../../queue/operations/lyrics.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';

/** Who asks for words wants to see them: the next TAKE brings them back, also when the same were cleared from Program. */
const wantingWords = (state: State): State => ({ ...state, program: { ...state.program, lastTake: null } });

/** Begins the Preview page at a section. */
export const goToSection: Operation<[label: SectionLabel, occurrence: number]> = (state, moment, label, occurrence) => {
  const { state: moved, say } = jumpToSongSection(state, moment, label, occurrence);
  return moved ? { state: wantingWords(moved), say } : { say };
};

/** Begins the Preview page with the song, for lines that stand above its first section. */
export const goToFirstLine: Operation = (state) => ({
  state: wantingWords({ ...state, queue: { ...state.queue, selectedSongLineOffset: 0 } }),
});
