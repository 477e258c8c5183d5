import type { Operation } from '../../shell/operation.ts';
import type { Playlist } from '../model/cue.ts';
import { activePlaylist, withPlaylistOpen } from '../model/playlists.ts';

export const openPlaylist: Operation<[id: string]> = (state, _, id) => {
  const playlist = state.queue.playlists.find((candidate) => candidate.id === id);
  if (!playlist) return {};
  return { state: { ...state, queue: withPlaylistOpen(state.queue, playlist) }, say: `${playlist.name} opened` };
};

/**
 * `nameBefore`: how the open playlist was called until its field got another name. That one was typed for the new
 * playlist, and the open one gets its own back.
 */
export const addPlaylist: Operation<[nameBefore?: string]> = (state, { newId }, nameBefore) => {
  const active = activePlaylist(state.queue);
  const typed = nameBefore !== undefined && nameBefore !== active?.name ? active?.name.trim() : undefined;
  const playlists = state.queue.playlists.map((one) =>
    typed && nameBefore && one === active ? { ...one, name: nameBefore } : one,
  );
  const playlist: Playlist = { id: newId('playlist'), name: typed || `Playlist ${playlists.length + 1}`, cues: [] };
  return {
    state: { ...state, queue: withPlaylistOpen({ ...state.queue, playlists: [...playlists, playlist] }, playlist) },
    say: `${playlist.name} created`,
  };
};

/** Blanks at the end stay, or nobody could type a second word. */
export const renamePlaylist: Operation<[text: string]> = (state, _, text) => {
  const name = text.trimStart();
  const active = activePlaylist(state.queue);
  if (!name || !active) return {};
  const playlists = state.queue.playlists.map((playlist) => (playlist === active ? { ...playlist, name } : playlist));
  return { state: { ...state, queue: { ...state.queue, playlists } } };
};

export const deletePlaylist: Operation = (state) => {
  const active = activePlaylist(state.queue);
  const playlists = state.queue.playlists.filter((playlist) => playlist !== active);
  const [first] = playlists;
  if (!active || !first) return { say: 'Keep at least one playlist' };
  return {
    state: { ...state, queue: withPlaylistOpen({ ...state.queue, playlists }, first) },
    say: `${active.name} deleted`,
  };
};
