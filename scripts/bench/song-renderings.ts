// Runs in a page: what the song's bench measures there.
import { SongHistory } from '../../app/ui/song/engine/song-history.ts';
import { StudioSynth } from '../../app/ui/song/engine/studio-synth.ts';
import { recordNote } from '../../app/ui/song/model/recorded-notes.ts';
import { longSong } from './long-song.ts';

export async function renderVoices(seconds: number): Promise<void> {
  const context = new OfflineAudioContext(2, seconds * 48_000, 48_000);
  const synth = new StudioSynth(context);
  for (let voice = 0; voice < 64; voice += 1) synth.note('grand', 30 + voice, 0.8, 0, seconds, context.destination);
  await context.startRendering();
}

/** The median, in milliseconds. */
export function addNote(): number {
  const history = new SongHistory();
  history.replace(longSong());
  const times = Array.from({ length: 51 }, (_, beat) => {
    const began = performance.now();
    history.edit(recordNote({ track: 'audio-channel-1', pitch: 60, velocity: 1, start: beat }, beat + 1, 0, 'take'));
    return performance.now() - began;
  });
  return times.sort((one, other) => one - other)[25] ?? 0;
}
