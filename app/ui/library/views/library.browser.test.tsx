/*
 * Drives the library in a real browser and checks both what is drawn and what ends up in the
 * state. Most tests draw the console, put songs into the library with `changeLibrary`, act through
 * the page, and read the queue or the library from the returned shell. Two tests draw only a small
 * field around `useAddingField`, so that they can supply their own `add`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { TextField } from '../../kit/index.ts';
import { activeCues, selectedCue } from '../../queue/model/playlists.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import { library } from '../index.ts';
import type { LibraryItem } from '../model/library-item.ts';
import { changeLibrary } from '../operations/change-library.ts';
import { useAddingField } from './use-adding-field.ts';

/**
 * Song 0 is filed in Advent and the rest in Easter, so `songs(3)` gives one and two. The full stop
 * after the number lets a search name one song exactly.
 */
const songs = (count: number): LibraryItem[] =>
  Array.from({ length: count }, (_, index) => ({
    id: `song-${index}`,
    name: `Song ${index}`,
    type: 'song',
    detail: 'Hymn',
    content: `[Verse 1]\nWords of number ${index}.`,
    folder: index === 0 ? 'Advent' : 'Easter',
  }));

/**
 * Locators are resolved when they are used, so these can be made before anything is drawn.
 */
const list = page.getByRole('list', { name: 'Library items' });
/**
 * `exact` keeps "Song 1" from also matching "Song 10".
 */
const row = (name: string) => list.getByText(name, { exact: true });
const folder = (name: string) => page.getByRole('group', { name: 'Library folders' }).getByRole('button', { name });

// How many rows are in sight depends on the height of the window, so it is fixed for each test.
beforeEach(() => page.viewport(1440, 960));

test('of 4,000 songs only those in sight are drawn, the last is reached, and Enter adds the best match', async () => {
  const shell = drawConsole([library]);
  shell.run(changeLibrary, { items: songs(4000) });
  await expect.element(row('Song 0')).toBeVisible();
  // The list's parent is what scrolls. The distance is far more than needed; the browser stops at
  // the end.
  list.element().parentElement?.scrollTo(0, 1e6);
  await expect.element(row('Song 3999')).toBeInViewport();
  expect(list.getByRole('listitem').elements().length).toBeLessThan(50);

  await userEvent.type(page.getByLabelText('Search song library'), 'number 2718.{Enter}');
  await expect.element(page.getByText('1 visible')).toBeVisible();
  expect(selectedCue(shell.state.queue).title).toBe('Song 2718');
  // One more Enter was meant for TAKE, and the next title takes the place of the last.
  const { length } = activeCues(shell.state.queue);
  await userEvent.keyboard('{Enter}');
  expect(activeCues(shell.state.queue)).toHaveLength(length);
  // Typing without a click shows that the search field still has the focus. With its full stop,
  // "number 31." fits Song 31 alone; without it, Songs 310 to 319 and 3100 to 3199 would match
  // too.
  await userEvent.keyboard('number 31.{Enter}');
  expect(activeCues(shell.state.queue)).toHaveLength(length + 1);
});

/**
 * Takes the version from the library state, so a test can change it from outside while the field
 * stays mounted.
 */
function AddingField({ add }: { readonly add: () => Promise<boolean> }) {
  const version = useSelected((state) => state.library.bibleTranslation);
  return <TextField label="Passage" {...useAddingField(add, version)} />;
}

test('a second Enter adds nothing while a passage is looked up; another passage comes too', async () => {
  // Each look-up leaves its resolver here and stays pending until the test calls it. The length is
  // therefore the number of look-ups started.
  const found: (() => void)[] = [];
  const lookUp = () => new Promise<boolean>((done) => found.push(() => done(true)));
  drawConsole([tabOf('live', 'Live', <AddingField add={lookUp} />)]);
  await userEvent.type(page.getByLabelText('Passage'), 'John 3{Enter}{Enter}');
  expect(found).toHaveLength(1);
  // Typed while the first look-up is still pending, this turns the passage into "John 3:16". Of
  // the two Enters that follow, one starts a look-up and the other is ignored, which makes two in
  // all.
  await userEvent.keyboard(':16');
  found[0]?.();
  await userEvent.keyboard('{Enter}{Enter}');
  expect(found).toHaveLength(2);
  found[1]?.();
  // Selected, its words make room for the next ones.
  await expect.poll(() => getSelection()?.toString()).toBe('John 3:16');
});

test('a passage that was added can be added in another version', async () => {
  const add = vi.fn(async () => true);
  const shell = drawConsole([tabOf('live', 'Live', <AddingField add={add} />)]);
  await userEvent.type(page.getByLabelText('Passage'), 'John 3{Enter}{Enter}');
  expect(add).toHaveBeenCalledOnce();
  // The words stay the same and only the version changes, which is enough for one more addition.
  // The second Enter of each pair adds nothing, so four Enters give two calls.
  shell.run(changeLibrary, { bibleTranslation: 'kjv' });
  await userEvent.keyboard('{Enter}{Enter}');
  expect(add).toHaveBeenCalledTimes(2);
});

test('a double-click on its button adds a song once', async () => {
  const shell = drawConsole([library]);
  shell.run(changeLibrary, { items: songs(1) });
  const { length } = activeCues(shell.state.queue);
  await list.getByRole('button', { name: 'Add to Playlist' }).dblClick();
  expect(activeCues(shell.state.queue)).toHaveLength(length + 1);
});

test('selected rows are dragged into a folder, and the emptied folder is left', async () => {
  const shell = drawConsole([library]);
  shell.run(changeLibrary, { items: songs(3) });
  // Lists Easter, so that the drag takes away everything it holds.
  await folder('Easter').click();
  await page.getByLabelText('Select library item Song 1').click();
  await page.getByLabelText('Select library item Song 2').click();
  await userEvent.dragAndDrop(row('Song 1'), folder('Advent'));
  // Waits until the move has cleared the selection; the state is read after that. All three songs
  // are then in Advent, and the listing has gone from the emptied Easter back to "All".
  await expect.element(page.getByText('0 items selected')).toBeVisible();
  expect(shell.state.library).toMatchObject({ folder: 'All', items: Array(3).fill({ folder: 'Advent' }) });
});

test('a song is edited through the menus of its row and its section', async () => {
  const shell = drawConsole([library]);
  shell.run(changeLibrary, { items: songs(1) });
  await row('Song 0').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Edit song' }).click();
  await page.getByRole('list', { name: 'Song sections' }).click({ button: 'right', position: { x: 150, y: 20 } });
  await page.getByRole('menuitem', { name: 'Add Crowd marker' }).click();
  // Control+End puts the caret at the end of the text, so "Amen" lands on the line below the new
  // marker.
  await userEvent.type(page.getByLabelText('Verse lyrics'), '{Control>}{End}{/Control}Amen');
  await page.getByRole('button', { name: 'Save Edits' }).click();
  expect(shell.state.library.items).toMatchObject([{ content: '[Verse 1]\nWords of number 0.\n#Crowd\nAmen' }]);
});
