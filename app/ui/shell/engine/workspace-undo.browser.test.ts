import { expect, test } from 'vitest';
import { Refusal } from '../../../shared/refusal.ts';
import { library } from '../../library/index.ts';
import { songPackCatalog } from '../../library/model/song-pack-catalog.ts';
import { changeLibrary } from '../../library/operations/change-library.ts';
import { addContentPack } from '../../library/operations/content-packs.ts';
import { openSongInBuilder } from '../../library/operations/song-builder.ts';
import { live } from '../../live/index.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { addCueToPlaylist, patchSelectedCue } from '../../queue/operations/cues.ts';
import { addPlaylist, renamePlaylist } from '../../queue/operations/playlists.ts';
import { selectCue } from '../../queue/operations/select-cue.ts';
import { streaming } from '../../streaming/index.ts';
import { removeDestination } from '../../streaming/operations/destinations.ts';
import { openTestShell } from '../../testing/shell.ts';
import type { WorkspaceId } from '../model/workspace.ts';
import { changeWorkspace } from '../operations/workspace.ts';
import { Signal } from '../signal.ts';
import { WorkspaceUndo } from './workspace-undo.ts';

function open() {
  const { shell } = openTestShell();
  const histories = new WorkspaceUndo(shell, { areas: [live, library, streaming], get: () => expect.unreachable() });
  const show = (active: WorkspaceId) =>
    shell.run((state) => ({ state: { ...state, workspace: { ...state.workspace, active } } }));
  return { shell, histories, show, name: () => shell.state.queue.playlists[0]?.name };
}

test('undo takes back the edit and leaves Program as it is', async () => {
  const { shell, histories } = open();
  const before = shell.state.queue.playlists;
  shell.run(patchSelectedCue, { title: 'Corrected' });
  shell.run(takeSelected);
  await histories.undo();
  expect(shell.state.queue.playlists).toEqual(before);
  expect(shell.state.program.liveCue.title).toBe('Corrected');
  await histories.undo(true);
  expect(shell.state.queue.playlists[0]?.cues[0]?.title).toBe('Corrected');
});

test('the activity line tells what was undone and done again, whoever spoke last', async () => {
  const { shell, histories } = open();
  const latest = () => shell.state.activity.latest;
  shell.run(addPlaylist);
  const said = latest();
  shell.say('Phone connected');
  shell.run(renamePlaylist, 'Advent');
  await histories.undo();
  expect(latest()).toBe('Phone connected');
  await histories.undo();
  expect(latest()).toBe(`Undone: ${said}`);
  await histories.undo(true);
  expect(latest()).toBe(`Redone: ${said}`);
});

test('nothing is undone unseen behind the administrator’s panels', async () => {
  const { shell, histories, name } = open();
  shell.run(renamePlaylist, 'Advent');
  shell.run((state) => changeWorkspace(state, { adminOpen: true }));
  await histories.undo();
  expect(name()).toBe('Advent');
});

test('a workspace keeps its steps while another is in front, until that one changes its record', async () => {
  const { shell, histories, show, name } = open();
  shell.run(renamePlaylist, 'Advent');
  shell.run(renamePlaylist, 'Easter');
  show('library');
  await histories.undo();
  expect(name()).toBe('Easter');
  show('live');
  await histories.undo();
  expect(name()).toBe('Advent');

  show('library');
  shell.run(renamePlaylist, 'Pentecost');
  show('live');
  await histories.undo();
  expect(name()).toBe('Pentecost');
});

test('what Live changes in a playlist stays through an undo in the Library, and ends only the steps that changed the same', async () => {
  const { shell, histories, show, name } = open();
  const titles = () => shell.state.queue.playlists[0]?.cues.map(({ title }) => title);
  const [, ...others] = titles() ?? [];
  const [item, ...items] = shell.state.library.items;
  show('library');
  shell.run(renamePlaylist, 'Advent');
  shell.run(changeLibrary, { items });
  shell.run(addCueToPlaylist, { title: 'Dawn', reference: '', content: '', type: 'song' });
  show('live');
  shell.run(patchSelectedCue, { title: 'New Dawn' });
  shell.run(selectCue, shell.state.queue.playlists[0]?.cues[0] ?? expect.unreachable());
  shell.run(patchSelectedCue, { title: 'Corrected' });
  show('library');
  await histories.undo();
  expect(titles()).toEqual(['Corrected', ...others]);
  await histories.undo();
  expect(shell.state.library.items[0]).toEqual(item);
  await histories.undo(true);
  await histories.undo(true);
  expect([titles(), shell.state.library.items[0]]).toEqual([['Corrected', ...others, 'New Dawn'], items[0]]);

  show('live');
  shell.run(renamePlaylist, 'Easter');
  show('library');
  for (const _ of Array(4)) await histories.undo();
  expect([name(), titles()]).toEqual(['Easter', ['Corrected', ...others]]);
});

test('nothing is undone under a running stream', async () => {
  const { shell, histories, show } = open();
  const air = (live: boolean) =>
    shell.run((state) => ({ state: { ...state, streaming: { ...state.streaming, live } } }));
  const { destinations } = shell.state.streaming;
  show('streaming');
  shell.run(removeDestination, destinations[0]?.id ?? '');
  air(true);
  await histories.undo();
  expect(shell.state.streaming.destinations).toEqual(destinations.slice(1));
  air(false);
  await histories.undo();
  expect(shell.state.streaming.destinations).toEqual(destinations);
});

test('a slow restore is left alone, and one that fails is told and can be tried again', async () => {
  const { shell, histories } = open();
  const rack = new Signal<{ readonly holds: string } | null>(null);
  let plugged = false;
  const { undo, checkpoint } = histories.trackWorkspaceUndo({
    workspace: 'live',
    read: rack.get,
    subscribe: rack.subscribe,
    async restore(value) {
      await Promise.resolve();
      if (!plugged) throw new Refusal('The plug-in is gone');
      rack.set(value);
    },
  });
  for (const holds of ['loaded', 'reverb']) rack.set({ holds });
  checkpoint({ holds: 'reverb, with its settings' });
  rack.set({ holds: 'empty' });

  await undo();
  expect([rack.get()?.holds, shell.state.activity.latest]).toEqual(['empty', 'The plug-in is gone']);
  plugged = true;
  await Promise.all([undo(), undo()]);
  expect(rack.get()?.holds).toBe('reverb, with its settings');
  await undo();
  await undo();
  expect(rack.get()?.holds).toBe('loaded');
});

test('a draft comes back as the edit of its own song', async () => {
  const { shell, histories, show } = open();
  show('library');
  for (const id of ['Dawn', 'Noon'])
    shell.run(openSongInBuilder, { id, name: id, type: 'song', detail: '', content: id });
  await histories.undo();
  expect(shell.state.library).toMatchObject({ editingSongId: 'Dawn', songDraft: { title: 'Dawn' } });
});

test('undo of an included pack takes back its songs and its mark', async () => {
  const { shell, histories, show } = open();
  show('library');
  const { items, installedPackIds } = shell.state.library;
  for (const pack of songPackCatalog.slice(0, 1)) shell.run(addContentPack, pack);
  expect(shell.state.library.installedPackIds).toHaveLength(1);
  await histories.undo();
  expect(shell.state.library).toMatchObject({ items, installedPackIds });
});
