import type { KeyValueStore } from '../../shell/engine/storage.ts';
import type { Shell } from '../../shell/shell.ts';
import { PLAYLIST_KEY } from '../model/stored-playlists.ts';

/** Every change is stored by itself; this tells the operator that it is. */
export async function savePlaylists(shell: Shell, storage: KeyValueStore): Promise<void> {
  try {
    await storage.set(PLAYLIST_KEY, shell.state.queue.playlists);
    shell.say('Playlist saved on this computer');
  } catch {
    shell.say('Playlist is too large to save locally; live playback can continue');
  }
}
