import type { SectionLabel } from '../../queue/model/section-header.ts';
import { jumpToSongSection } from '../../queue/operations/lyrics.ts';
import type { Operation } from '../../shell/operation.ts';

/** Begins the Preview page at a section. Who asks for words wants to see them: cleared graphics come back. */
export const goToSection: Operation<[label: SectionLabel, occurrence: number]> = (state, moment, label, occurrence) => {
  const { state: moved, say } = jumpToSongSection(state, moment, label, occurrence);
  return moved ? { state: { ...moved, program: { ...moved.program, graphicsCleared: false } }, say } : { say };
};

/** Begins the Preview page with the song, for lines that stand above its first section. */
export const goToFirstLine: Operation = (state) => ({
  state: {
    ...state,
    queue: { ...state.queue, selectedSongLineOffset: 0 },
    program: { ...state.program, graphicsCleared: false },
  },
});
