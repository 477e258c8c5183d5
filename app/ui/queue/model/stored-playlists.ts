import { isListOf, isText } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { isCue, isPlaylist, type Playlist } from './cue.ts';
import { defaultPlaylist } from './playlists.ts';

export const PLAYLIST_KEY = 'corvellan-halvane-playlist';

export type Playlists = readonly [Playlist, ...Playlist[]];

export const isPlaylists = (value: unknown): value is Playlists =>
  Array.isArray(value) && value.length > 0 && value.every(isPlaylist);

/** The stored playlists, with every cue that can be read. Before there were several, the cues of the only one stood alone. */
export function readPlaylists(stored: unknown): Playlists | undefined {
  if (isPlaylists(stored)) return stored;
  if (!Array.isArray(stored)) return undefined;
  if (stored.length === 0) return [defaultPlaylist];
  const known = 'cues' in asRecord(stored[0]) ? stored : [{ ...defaultPlaylist, cues: stored }];
  const playlists = known.flatMap((entry): Playlist[] => {
    const { id, name, cues } = asRecord(entry);
    return isText(id) && isText(name) && Array.isArray(cues) ? [{ id, name, cues: cues.filter(isCue) }] : [];
  });
  const [first, ...others] = playlists;
  return first && playlists.some(({ cues }) => cues.length > 0) ? [first, ...others] : undefined;
}

/** Whether every cue of them can be read. */
export const areWholePlaylists = (stored: unknown): boolean => isListOf(isPlaylist)(stored) || isListOf(isCue)(stored);
