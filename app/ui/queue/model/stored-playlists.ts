import { isListOf } from '../../../shared/check.ts';
import { type Cue, isCue, isPlaylist, type Playlist } from './cue.ts';
import { defaultPlaylist } from './playlists.ts';

export const PLAYLIST_KEY = 'corvellan-halvane-playlist';

export const isPlaylists = (value: unknown): value is readonly [Playlist, ...Playlist[]] =>
  Array.isArray(value) && value.length > 0 && value.every(isPlaylist);

const isCues: (value: unknown) => value is readonly Cue[] = isListOf(isCue);

/** The stored playlists. Before there were several, the cues of the only one were stored alone. */
export function readPlaylists(stored: unknown): readonly [Playlist, ...Playlist[]] | undefined {
  if (isPlaylists(stored)) return stored;
  return isCues(stored) && stored.length > 0 ? [{ ...defaultPlaylist, cues: stored }] : undefined;
}
