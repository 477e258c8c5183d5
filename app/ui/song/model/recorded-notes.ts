/*
 * Turns one played key into a song edit. The time it was held is walked in pieces, one for each
 * loop pass it touches, and each piece goes as a note into the clip of its take, which is found by
 * track, group and pass or else created. Every step works on the song that the step before
 * returned, so notes of earlier pieces aren't lost.
 */
import { SHORTEST_BEATS, type SongArrangement, type SongClip, type SongNote, snapToGrid } from './arrangement.ts';
import { chooseTake, type SongEdit, withClips } from './song-edits.ts';
import { beatInLoop, passAt, startOfPass } from './transport.ts';

/** A key that is down while its track records. `start` is a beat of the transport. */
export type HeldNote = {
  readonly track: string;
  readonly pitch: number;
  readonly velocity: number;
  readonly start: number;
};

/** One that was held across the loop's end becomes a note in each pass. A `grid` above 0 quantizes its start. */
export const recordNote =
  ({ track, pitch, velocity, start }: HeldNote, end: number, grid: number, takeGroup: string): SongEdit =>
  (before, newId) => {
    const { loop, loopEnd } = before;
    const stop = Math.max(start + SHORTEST_BEATS, end);
    let song = before;
    // The 1e-7 keeps a rounding remainder at the end from becoming one more note of the shortest
    // length.
    for (let from = start; from < stop - 1e-7; ) {
      const takeIndex = loop ? passAt(song, from) : 0;
      const to = loop ? Math.min(stop, startOfPass(song, takeIndex + 1)) : stop;
      const played = loop ? beatInLoop(song, from) : from;
      const wanted = grid > 0 ? snapToGrid(played, grid) : played;
      // Snapping may move a late start onto the loop's end, which belongs to the next pass. In a
      // loop that ends at 8, a start snapped to 8 is pulled back to 8 minus `SHORTEST_BEATS`.
      const beat = loop ? Math.min(wanted, loopEnd - SHORTEST_BEATS) : wanted;
      const length = Math.max(SHORTEST_BEATS, loop ? Math.min(to - from, loopEnd - beat) : to - from);
      song = intoTake(song, { track, takeGroup, takeIndex }, { id: newId(), beat, length, pitch, velocity }, newId);
      from = to;
    }
    if (!loop) return song;
    const takes = song.clips.filter((clip) => clip.track === track && clip.takeGroup === takeGroup);
    // The highest index in the whole group, not just among the passes of this note, so the newest
    // take is the one that sounds.
    const takeIndex = takes.reduce((latest, clip) => Math.max(latest, clip.takeIndex ?? 0), 0);
    return chooseTake({ track, takeGroup, takeIndex })(song, newId);
  };

type Take = Required<Pick<SongClip, 'track' | 'takeGroup' | 'takeIndex'>>;

/** The note's beat counts from the song's start here. */
function intoTake(song: SongArrangement, take: Take, note: SongNote, newId: () => string): SongArrangement {
  const found = song.clips.find(
    ({ track, takeGroup, takeIndex }) =>
      track === take.track && takeGroup === take.takeGroup && takeIndex === take.takeIndex,
  );
  const place = song.loop
    ? { name: `MIDI take ${take.takeIndex + 1}`, start: song.loopStart, length: song.loopEnd - song.loopStart }
    : { name: 'MIDI recording', start: 0, length: song.length };
  const clip: SongClip = found ?? { id: newId(), ...take, ...place, offset: 0, muted: false, notes: [] };
  // Clips store beats from their own start: a note at 10 in a clip that starts at 8 is kept at 2.
  const beat = Math.max(0, note.beat - clip.start);
  const grown = {
    ...clip,
    length: Math.max(clip.length, beat + note.length),
    notes: [...clip.notes, { ...note, beat }],
  };
  // `found` is compared by identity, so the list must still be the one it was found in.
  return withClips(song, found ? song.clips.map((one) => (one === found ? grown : one)) : [...song.clips, grown]);
}
