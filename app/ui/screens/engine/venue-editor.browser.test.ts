import { expect, onTestFinished, test } from 'vitest';
import { outputs } from '../../outputs/index.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { type KeyValueStore, openKeyValueStore } from '../../shell/engine/storage.ts';
import { nameSuccessor } from '../../shell/operations/successor.ts';
import { Status } from '../../shell/status.ts';
import { openTestProduction } from '../../testing/production.ts';
import { buildVenuePreset } from '../model/presets.ts';
import { newProjectScreens } from '../model/screens-section.ts';
import { activeVenue, collectionOf, MOST_VENUES } from '../model/venue.ts';
import { addVenue, renameVenue } from '../operations/edit-layouts.ts';
import { screensDesk } from './screens-desk.ts';
import { screensSection } from './screens-section.ts';
import { VenueEditor } from './venue-editor.ts';
import { venueStorageKey } from './venue-store.ts';

const setting = () => ({ outputs: { audience: null, stage: null }, newId: randomUuid });
const editorOf = (store: KeyValueStore, key: string) => new VenueEditor(store, key, setting, new Status());
const nameIn = ({ layouts }: VenueEditor) => activeVenue(layouts.get().collection).name;

async function openWindow(key: string): Promise<VenueEditor> {
  const store = await openKeyValueStore([key]);
  onTestFinished(() => store.close());
  return editorOf(store, key);
}

test('an account finds its venues however its address is typed', () => {
  expect(venueStorageKey(' Ruth A@Church.test ')).toBe('corvellan.screen-venues.v1.ruth%20a%40church.test');
});

test('of two windows that save at the same moment one wins, and the other keeps its edits', async () => {
  const key = venueStorageKey(randomUuid());
  const windows = [await openWindow(key), await openWindow(key)];
  for (const [index, editor] of windows.entries()) editor.edit(renameVenue, `Hall ${index}`);
  const savings = await Promise.all(windows.map((editor) => editor.store()));
  const winner = savings.findIndex(({ ok }) => ok);
  const loser = windows[1 - winner];
  expect(savings[1 - winner]?.message).toContain('changed in another tab');
  expect((await loser?.store())?.ok).toBe(false);
  expect(loser && [nameIn(loser), loser.layouts.get().dirty]).toEqual([`Hall ${1 - winner}`, true]);
  expect(nameIn(await openWindow(key))).toBe(`Hall ${winner}`);
});

test('a double press saves, and an edit during the save stays unsaved', async () => {
  const editor = await openWindow(venueStorageKey(randomUuid()));
  expect((await Promise.all([editor.store(), editor.store()])).map(({ ok }) => ok)).toEqual([true, true]);
  const saving = editor.store();
  await Promise.resolve();
  editor.edit(renameVenue, 'Chapel');
  await saving;
  expect(editor.layouts.get().dirty).toBe(true);
});

test('venues that can’t be read are neither edited nor overwritten, until others are imported', async () => {
  const store = createMemoryStore({ venues: '{"version":1,' });
  const editor = editorOf(store, 'venues');
  editor.edit(renameVenue, 'Chapel');
  expect([nameIn(editor), editor.layouts.get().storageError]).toEqual([
    'Main hall',
    expect.stringContaining('preserved'),
  ]);
  expect((await editor.store()).message).toBe('Existing screen data could not be read; not overwritten');
  expect(store.get('venues')).toBe('{"version":1,');

  editor.import(collectionOf(buildVenuePreset('2+1', 'tent', 'Tent', null, null)));
  editor.edit(renameVenue, 'Chapel');
  expect((await editor.store()).ok).toBe(true);
  expect([savedNames(store), store.get('venues:corrupt')]).toEqual([['Chapel'], '{"version":1,']);
});

const savedNames = (store: KeyValueStore) => editorOf(store, 'venues').savedVenues.map(({ name }) => name);
const startProject = (editor: VenueEditor) => editor.recall(newProjectScreens(setting().outputs, editor.savedVenues));

test('a recall keeps the venues that were saved since, and undoing it takes away what it brought', async () => {
  const store = createMemoryStore();
  const editor = editorOf(store, 'venues');
  const old = editor.layouts.get();
  editor.edit(renameVenue, 'Sanctuary');
  editor.edit(addVenue);
  await editor.save();
  await editor.recall(old);
  expect(savedNames(store)).toEqual(['Main hall', 'Venue 2']);

  const before = editor.layouts.get();
  await editor.recall({ ...old, collection: collectionOf(buildVenuePreset('2+1', 'tent', 'Tent', null, null)) });
  expect([nameIn(editor), savedNames(store)]).toEqual(['Tent', ['Tent', 'Main hall', 'Venue 2']]);
  await editor.recall(before);
  expect(editor.savedVenues).toEqual(before.collection.venues);
});

test('week after week of new projects loses no venue and piles up no empty ones', async () => {
  const store = createMemoryStore();
  const editor = editorOf(store, 'venues');
  await editor.save();
  await startProject(editor);
  editor.edit(renameVenue, 'Youth room');
  await editor.save();
  for (let week = 0; week < 3; week += 1) await startProject(editorOf(store, 'venues'));
  expect(savedNames(store)).toEqual(['New venue', 'Youth room', 'Main hall']);
});

test('the file of a laptop on which nobody has planned a room leaves that of the church', async () => {
  const { shell, engines } = openTestProduction([outputs]);
  const desk = engines.get(screensDesk);
  const section = screensSection(desk, shell);
  const ofLaptop = section.capture();
  desk.venues.edit(renameVenue, 'St. Mary');
  await desk.venues.save();
  shell.run(nameSuccessor, 'file');
  await section.restore(ofLaptop);
  expect([nameIn(desk.venues), desk.venues.savedVenues[0]?.name]).toEqual(['St. Mary', 'St. Mary']);
});

test('a recall that finds no room beside the saved venues is shown, and not saved', async () => {
  const store = createMemoryStore();
  const editor = editorOf(store, 'venues');
  for (let count = 1; count < MOST_VENUES; count += 1) editor.edit(addVenue);
  await editor.save();
  const saved = store.get('venues');
  expect((await startProject(editor)).ok).toBe(false);
  expect([nameIn(editor), editor.layouts.get().dirty, store.get('venues')]).toEqual(['New venue', true, saved]);
});
