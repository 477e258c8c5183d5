import { refuseUnless } from '../../../shared/refusal.ts';
import type { Accompaniment } from '../../recorder/engine/recorder-panel.ts';
import { patchSong, setLoopRange } from '../model/song-edits.ts';
import type { SongEngine } from './song-engine.ts';
import type { SongTracks } from './song-tracks.ts';

/** The song as it plays along with a loop take of the recorder's own tab. */
export function songAccompaniment(engine: SongEngine, tracks: SongTracks): Accompaniment {
  let stopFollowing = (): void => {};
  const part = (halt: () => void): void => {
    stopFollowing();
    engine.captureActive = false;
    halt();
  };
  return {
    playing: { get: () => engine.playsOrRecords, subscribe: engine.subscribe },
    async cue(range, faders) {
      refuseUnless(
        faders.every((id) => engine.hearsInput(id)),
        'Enable input monitoring for processed recording, or choose Clean input',
      );
      await tracks.bind();
      // Passes are cut where the song turns: both must have one tempo, and a song that is heard keeps its own.
      const { clips, metronome } = engine.song;
      const tempo = clips.length > 0 || metronome ? engine.song.tempo : range.tempo;
      engine.edit((song, newId) => patchSong({ tempo })(setLoopRange(range.start, range.end)(song, newId), newId));
      engine.seek(range.start);
      return { ...range, tempo };
    },
    async begin(onStart, onStopped) {
      engine.captureActive = true;
      engine.midi.beginRecording();
      await engine.play(onStart);
      refuseUnless(engine.state === 'playing', engine.failure || 'Song playback did not start');
      stopFollowing = engine.subscribe(() => engine.state === 'stopped' && onStopped());
    },
    finish: () =>
      part(() => {
        engine.pause();
        engine.midi.finishMidi();
      }),
    abort: () => part(() => engine.stop(false)),
    close: () => engine.unbind(),
  };
}
