import { growingAs, isListOf, readAs } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { renewed } from '../../../shared/renewal.ts';
import { isCue, isPlaylist, type Playlist } from './cue.ts';
import { defaultPlaylist } from './playlists.ts';

export const PLAYLIST_KEY = 'corvellan-halvane-playlist';

export type Playlists = readonly [Playlist, ...Playlist[]];

const isAnyPlaylists = isListOf(isPlaylist);

export const isPlaylists = growingAs(
  (value): value is Playlists => isAnyPlaylists(value) && value.length > 0,
  isAnyPlaylists,
);

/** The stored playlists, with every cue that can be read. Before there were several, the cues of the only one stood alone. */
export function readPlaylists(stored: unknown): Playlists | undefined {
  const whole = readAs(isPlaylists, stored);
  if (whole) return whole;
  if (!Array.isArray(stored)) return undefined;
  if (stored.length === 0) return [defaultPlaylist];
  const known = 'cues' in asRecord(stored[0]) ? stored : [{ ...defaultPlaylist, cues: stored }];
  const playlists = known.flatMap((entry): Playlist[] => {
    const { cues, ...others } = asRecord(renewed(isPlaylist, entry));
    const readable = { ...others, cues: Array.isArray(cues) && cues.filter(isCue) };
    return isPlaylist(readable) ? [readable] : [];
  });
  const [first, ...others] = playlists;
  return first && playlists.some(({ cues }) => cues.length > 0) ? [first, ...others] : undefined;
}

/** Whether every cue of them can be read. */
export const areWholePlaylists = (stored: unknown): boolean =>
  (readAs(isAnyPlaylists, stored) ?? readAs(isListOf(isCue), stored)) !== undefined;
