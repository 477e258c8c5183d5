import { defaultSongArrangement, defaultSongTrack, type SongArrangement } from '../../app/ui/song/model/arrangement.ts';
import { instrumentCatalog } from '../../app/ui/song/model/instrument-catalog.ts';

/** Ten minutes, 16 tracks of as many instruments, 20,000 notes. Each track is one take. */
export function longSong(): SongArrangement {
  const length = 1200;
  const presets = instrumentCatalog.filter((_, index) => index % 3 !== 1);
  const tracks = presets.map(
    ({ id }, at) => [`audio-channel-${at + 1}`, { ...defaultSongTrack('instrument'), instrument: id }] as const,
  );
  const clips = tracks.map(([track], at) => ({
    ...{ id: track, track, name: 'Take', start: 0, length, offset: 0, muted: false, takeGroup: 'take', takeIndex: 0 },
    notes: Array.from({ length: 1250 }, (_, index) => ({
      ...{ id: `note-${index}`, beat: index * 0.959 + at / 32, length: 0.5 },
      ...{ pitch: 36 + ((index * 5 + at) % 36), velocity: 0.7 },
    })),
  }));
  return { ...defaultSongArrangement(), length, tracks: Object.fromEntries(tracks), clips };
}
