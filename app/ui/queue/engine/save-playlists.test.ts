import { expect, test } from 'vitest';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { openTestShell } from '../../testing/shell.ts';
import { PLAYLIST_KEY } from '../model/stored-playlists.ts';
import { savePlaylists } from './save-playlists.ts';

test('saving says what came of it, and a full disk leaves the playlists in use', async () => {
  const { shell } = openTestShell();
  const storage = createMemoryStore();
  await savePlaylists(shell, storage);
  expect(storage.get(PLAYLIST_KEY)).toEqual(shell.state.queue.playlists);
  expect(shell.state.activity.latest).toBe('Playlist saved on this computer');

  const before = shell.state.queue;
  await savePlaylists(shell, { ...storage, set: () => Promise.reject(new DOMException('', 'QuotaExceededError')) });
  expect(shell.state.activity.latest).toBe('Playlist is too large to save locally; live playback can continue');
  expect(shell.state.queue).toBe(before);
});
