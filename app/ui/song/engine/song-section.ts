import { sameContent } from '../../../shared/keep.ts';
import type { SnapshotParticipant } from '../../shell/engine/snapshot-registry.ts';
import type { Shell } from '../../shell/shell.ts';
import { defaultSongArrangement, type SongArrangement } from '../model/arrangement.ts';
import { isSong, validateSongArrangement } from '../model/validate-song.ts';
import type { SongEngine } from './song-engine.ts';

/** The song in snapshots and projects. Its audio stays in this computer's store. */
export const songSection = (shell: Shell, engine: SongEngine): SnapshotParticipant<SongArrangement> => ({
  renew: isSong.renew,
  phase: 2,
  optional: true,
  prepareCapture: () => engine.capture(),
  capture: () => engine.song,
  validate: (section) => validateSongArrangement(section),
  blank: defaultSongArrangement,
  restore(song) {
    // Also while a take that has ended becomes clips: they belong to this song.
    if (shell.state.mixer.take.recording || engine.recording || engine.captureActive) {
      return ['Song continues during recording'];
    }
    // The next moment of a song that is playing: the band goes on, whatever else changes.
    if (sameContent(engine.song, song)) return [];
    engine.restore(song);
    // Whoever recorded the one before may not have been there.
    if (engine.history.canUndo) engine.tell('A recall brought this song; Undo brings back the one before');
    return [];
  },
});
