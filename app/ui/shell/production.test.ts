import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initialState } from '../initial-state.ts';
import { program } from '../program/index.ts';
import { takeSelected } from '../program/operations/take.ts';
import { queue } from '../queue/index.ts';
import { starterQueueCues } from '../queue/model/starter.ts';
import { PLAYLIST_KEY } from '../queue/model/stored-playlists.ts';
import { renamePlaylist } from '../queue/operations/playlists.ts';
import { selectCue } from '../queue/operations/select-cue.ts';
import { createMemoryStore } from './memory-storage.ts';
import type { Account } from './model/account.ts';
import { currentMoment } from './moment.ts';
import { openProduction } from './production.ts';
import type { KeyValueStore } from './storage.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const ruth: Account = { id: 'account-1', email: 'ruth@church.test', name: 'Ruth', createdAt: '' };
const noah: Account = { id: 'account-2', email: 'noah@church.test', name: 'Noah', createdAt: '' };
const [song, , loop, announcement] = starterQueueCues;

const signIn = (storage: KeyValueStore, account = ruth) =>
  openProduction({
    account,
    initial: initialState(currentMoment()),
    areas: [queue, program],
    services: { storage, fetch, bridge: undefined },
    refused: () => {},
  });

test('after a crash the service stands where it stood', async () => {
  const storage = createMemoryStore();
  const { shell } = signIn(storage);
  shell.run(takeSelected);
  shell.run(selectCue, announcement);
  await vi.advanceTimersByTimeAsync(350);

  const after = signIn(storage).shell;
  expect(after.state.program.liveCue).toEqual(song);
  expect(after.state.queue.selectedCueId).toBe(announcement.id);
  expect(after.state.activity.latest).toBe('Resumed Last workspace');
  expect(after.run(takeSelected).say).toBe('Prayer Night is now live');
});

test('a page that closes right after a change has saved it', () => {
  const storage = createMemoryStore();
  const { shell, save } = signIn(storage);
  shell.run(selectCue, loop);
  save();
  expect(signIn(storage).shell.state.queue.selectedCueId).toBe(loop.id);
});

test('signing out at once loses nothing, and another account shares only the playlists', () => {
  const storage = createMemoryStore();
  const first = signIn(storage);
  first.shell.run(renamePlaylist, 'Easter');
  first.shell.run(selectCue, loop);
  first.close();

  expect(signIn(storage, noah).shell.state.queue).toMatchObject({
    playlists: [{ name: 'Easter' }],
    selectedCueId: song.id,
  });
  expect(signIn(storage).shell.state.queue).toMatchObject({ playlists: [{ name: 'Easter' }], selectedCueId: loop.id });
});

test.each([
  ['a list of cues from before there were playlists', [loop], loop.id],
  ['something else', { cues: 7 }, song.id],
  ['a list without a playlist', [], song.id],
])('stored playlists that are %s', (_, stored, selected) => {
  const storage = createMemoryStore({ [PLAYLIST_KEY]: stored });
  const { playlists, selectedCueId } = signIn(storage).shell.state.queue;
  expect(playlists).toMatchObject([{ id: 'playlist-sunday-service', name: 'Sunday Service' }]);
  expect(selectedCueId).toBe(selected);
  expect(storage.get(`${PLAYLIST_KEY}:unreadable`)).toEqual(selected === song.id ? stored : undefined);
});
