import {
  BEATS_A_BAR,
  canSplitAt,
  defaultSongTrack,
  duplicateClip,
  endOf,
  type SongArrangement,
  type SongClip,
  type SongTrack,
  splitClipAt,
} from './arrangement.ts';

/** From one song to the next, which shares with it whatever stays the same. */
export type SongEdit = (song: SongArrangement, newId: () => string) => SongArrangement;

export const patchSong =
  (fields: Partial<SongArrangement>): SongEdit =>
  (song) => ({ ...song, ...fields });

export const lengthenTo =
  (beats: number): SongEdit =>
  (song) =>
    beats > song.length ? { ...song, length: beats } : song;

/** The song grows to hold them. */
export const withClips = (song: SongArrangement, clips: readonly SongClip[]): SongArrangement => ({
  ...song,
  clips,
  length: clips.reduce((latest, clip) => Math.max(latest, endOf(clip)), song.length),
});

/** Cuts no clip; a loop that reached beyond the new end is pulled back. */
export const setSongLength =
  (length: number): SongEdit =>
  (song) => {
    if (song.clips.some((clip) => endOf(clip) > length)) return song;
    const loopStart = song.loopStart < length ? song.loopStart : Math.max(0, length - BEATS_A_BAR);
    return { ...song, length, loopStart, loopEnd: Math.min(song.loopEnd, length) };
  };

export const setLoopRange =
  (loopStart: number, loopEnd: number): SongEdit =>
  (song) => ({ ...song, loop: true, loopStart, loopEnd, length: Math.max(song.length, loopEnd) });

/** A channel that the song doesn't know yet becomes an audio track of it. */
export const patchSongTrack =
  (id: string, fields: Partial<SongTrack>): SongEdit =>
  (song) => ({
    ...song,
    tracks: { ...song.tracks, [id]: { ...(song.tracks[id] ?? defaultSongTrack('audio')), ...fields } },
  });

export const removeTracks =
  (ids: readonly string[]): SongEdit =>
  (song) =>
    ids.some((id) => song.tracks[id])
      ? {
          ...song,
          tracks: Object.fromEntries(Object.entries(song.tracks).filter(([id]) => !ids.includes(id))),
          clips: song.clips.filter(({ track }) => !ids.includes(track)),
        }
      : song;

export type RemovedTrack = { readonly track: SongTrack; readonly clips: readonly SongClip[] };

/** By their ids, as they were when they were removed. A clip that an undo has brought back elsewhere stays there. */
export const returnTracks =
  (removed: readonly (readonly [id: string, RemovedTrack])[]): SongEdit =>
  (song) => {
    if (removed.length === 0) return song;
    const known = new Set(song.clips.map(({ id }) => id));
    const tracks = Object.fromEntries(removed.map(([id, { track }]) => [id, track]));
    const clips = removed.flatMap(([, one]) => one.clips.filter(({ id }) => !known.has(id)));
    return withClips({ ...song, tracks: { ...song.tracks, ...tracks } }, [...song.clips, ...clips]);
  };

/** A copy that is still the take that the clip is. */
const copyInLane = (clip: SongClip, newId: () => string, start?: number, track?: string): SongClip => ({
  ...clip,
  ...duplicateClip(clip, newId, start, track),
});

export const duplicateTrack =
  (sourceId: string, id: string): SongEdit =>
  (song, newId) => {
    const source = song.tracks[sourceId];
    if (!source) return song;
    const copies = song.clips
      .filter(({ track }) => track === sourceId)
      .map((clip) => copyInLane(clip, newId, clip.start, id));
    const tracks = { ...song.tracks, [id]: { ...source, armed: false, monitor: false } };
    return { ...song, tracks, clips: [...song.clips, ...copies] };
  };

/** Without more said, a bar without notes. */
export const addClip =
  (clip: Pick<SongClip, 'id' | 'track' | 'name' | 'start'> & Partial<SongClip>): SongEdit =>
  (song) =>
    withClips(song, [...song.clips, { length: BEATS_A_BAR, offset: 0, muted: false, notes: [], ...clip }]);

export const emptyClipName = (kind: SongTrack['kind']): string => (kind === 'sequencer' ? 'Drum pattern' : 'MIDI clip');

/** What the clip turns into takes its place in the list. */
export const replaceClip =
  (
    id: string,
    change: (clip: SongClip, song: SongArrangement, newId: () => string) => SongClip | readonly SongClip[],
  ): SongEdit =>
  (song, newId) =>
    withClips(
      song,
      song.clips.flatMap((clip) => (clip.id === id ? change(clip, song, newId) : clip)),
    );

export const patchClip = (id: string, fields: Partial<SongClip>): SongEdit =>
  replaceClip(id, (clip) => ({ ...clip, ...fields }));

export const deleteClip = (id: string): SongEdit => replaceClip(id, () => []);

export const splitClip = (id: string, position: number): SongEdit =>
  replaceClip(id, (clip, { tempo }, newId) =>
    canSplitAt(clip, position) ? splitClipAt(clip, position, tempo, newId) : clip,
  );

/** Without a start, right behind the clip. */
export const addCopy =
  (clip: SongClip, start?: number): SongEdit =>
  (song, newId) =>
    withClips(song, [...song.clips, duplicateClip(clip, newId, start)]);

export const addCopyInLane =
  (clip: SongClip): SongEdit =>
  (song, newId) =>
    withClips(song, [...song.clips, copyInLane(clip, newId)]);

export const dropClip =
  (clip: SongClip, track: string, start: number, asCopy: boolean): SongEdit =>
  (before, newId) => {
    const song = before.tracks[track] ? before : patchSongTrack(track, {})(before, newId);
    if (asCopy) return withClips(song, [...song.clips, duplicateClip(clip, newId, start, track)]);
    return patchClip(clip.id, { track, start })(song, newId);
  };

/** Of the takes that one recording left on the clip's track, only the clip's sounds. */
export const chooseTake =
  ({ track, takeGroup, takeIndex }: Pick<SongClip, 'track' | 'takeGroup' | 'takeIndex'>): SongEdit =>
  (song) => ({
    ...song,
    clips: song.clips.map((clip) => {
      const muted = clip.takeIndex !== takeIndex;
      return clip.track === track && clip.takeGroup === takeGroup && clip.muted !== muted ? { ...clip, muted } : clip;
    }),
  });
