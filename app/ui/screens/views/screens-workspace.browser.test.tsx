/*
 * Runs the Screens workspace in a real browser, with real pointer and key input, against a console
 * backed by memory storage. Each test opens its own console through one helper, acts on it as a
 * user or through operations, and then checks the venue in the desk, the stored text or the words
 * on the page. The chapel preset is the shared starting layout, and comparing with it shows that
 * an undo or a cancel left nothing behind.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { loadFaces } from '../../program/looks/faces.ts';
import { toggleBlackout } from '../../program/operations/overrides.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { stepCue } from '../../queue/operations/select-cue.ts';
import type { Area } from '../../shell/area.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import type { Engines } from '../../shell/engines.ts';
import { openWorkspace } from '../../shell/operations/workspace.ts';
import { drawConsole } from '../../testing/draw-console.tsx';
import { screensDesk } from '../engine/screens-desk.ts';
import { screensSection } from '../engine/screens-section.ts';
import { venueStorageKey } from '../engine/venue-store.ts';
import { screens } from '../index.ts';
import { buildVenuePreset } from '../model/presets.ts';
import { activeVenue, collectionOf, type VenueLayout } from '../model/venue.ts';

const KEY = venueStorageKey('ruth@church.test');
const chapel = buildVenuePreset('2+1', 'chapel', 'Chapel', 'output-projection', 'output-aux');
/**
 * Exact, because "Left Main" is also part of the names of that screen's resize handles.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const reads = (words: string) => expect.element(page.getByText(words).first()).toBeVisible();

/**
 * Starts a console at a fixed viewport, since the drags below depend on pixel sizes. With a venue,
 * storage already holds it as the saved layout; without one, storage starts empty and the desk
 * supplies its own.
 */
async function open(venue?: VenueLayout) {
  await page.viewport(1440, 960);
  const found: Engines[] = [];
  // An extra area whose only task is to catch the engines handed to it at start, which is how the
  // tests reach the desk.
  const witness: Area = {
    name: 'engines',
    start(_shell, _services, engines) {
      found.push(engines);
      return () => {};
    },
  };
  const storage = createMemoryStore(venue && { [KEY]: JSON.stringify(collectionOf(venue)) });
  const shell = drawConsole([screens, witness], storage);
  shell.run(openWorkspace, 'screens', 'Screens');
  const desk = found[0]?.get(screensDesk);
  if (!desk) throw new Error('The console did not start');
  await reads('Audience-facing');
  // venue is a function, so each call reads the layout as it stands now and not as it stood at
  // opening.
  return { shell, desk, storage, venue: () => activeVenue(desk.venues.layouts.get().collection) };
}

test('a dragged screen lines up with its neighbour; one undo takes the whole drag back', async () => {
  const { venue } = await open(chapel);
  await reads('Saved layout');
  await userEvent.dragAndDrop(button('Stage Confidence'), button('Right Main'), {
    sourcePosition: { x: 40, y: 12 },
    targetPosition: { x: 43, y: 52 },
    steps: 5,
  });
  // The tile is held 40 px from its left edge and let go 43 px from the neighbour's, so the edges
  // end 3 px apart. That is within the 6 px reach of the lines, and x must land on 0.7 to six
  // places, not just near it.
  expect(venue().screens[2]?.x).toBeCloseTo(0.7, 6);
  expect(venue().screens[2]?.y).toBeLessThan(0.4);
  await reads('Unsaved changes');
  // Kept so that redo can be compared with the exact result of the drag. The keys and the button
  // must both step over the whole drag, not over one of its five moves.
  const dragged = venue();
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(venue()).toEqual(chapel);
  await userEvent.keyboard('{Control>}y{/Control}');
  expect(venue()).toEqual(dragged);
  await button('Undo layout change').click();
  expect(venue()).toEqual(chapel);
});

test('a drag that is cancelled puts the screen back', async () => {
  const { venue } = await open(chapel);
  // Cancels with the pointer id of the drag itself, so that it reaches the gesture as that
  // pointer's own event.
  const cancel = ({ pointerId }: PointerEvent) =>
    window.dispatchEvent(new PointerEvent('pointercancel', { pointerId }));
  let before = chapel;
  // Notes the venue in mid-drag, then cancels. dispatchEvent runs its listeners before it returns,
  // so the drag is over by the time this handler ends.
  const early = (event: PointerEvent) => {
    before = venue();
    cancel(event);
  };
  // Capturing on the window puts this ahead of listeners further down the tree, so the cancel
  // comes before the release can drop the screen. Once is enough, as there is one release.
  window.addEventListener('pointerup', early, { capture: true, once: true });
  await userEvent.dragAndDrop(button('Resize Left Main se'), button('Stage Confidence'));
  // Proves that the handle had really resized the screen before the cancel; without it, a drag
  // that never began would pass as well.
  expect(before.screens[0]?.height).toBeGreaterThan(0.5);
  expect(venue()).toEqual(chapel);
});

test('arrows move a screen, and on a locked plan they do nothing, not even elsewhere', async () => {
  const { venue } = await open(chapel);
  await button('Left Main').click();
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  // Two presses of 0.01 each, from 0.30 to 0.32.
  expect(venue().screens[0]?.x).toBeCloseTo(0.32);
  await page.getByLabelText('Lock layout').click();
  await button('Left Main').click();
  const unanswered: string[] = [];
  // Collects the keys that reach the window without preventDefault. An empty list shows that the
  // tile answered them even on a locked plan, so no shortcut elsewhere acts on them.
  const listen = ({ key, defaultPrevented }: KeyboardEvent) => defaultPrevented || unanswered.push(key);
  window.addEventListener('keydown', listen);
  onTestFinished(() => window.removeEventListener('keydown', listen));
  await userEvent.keyboard('{ArrowRight}{Enter}');
  expect([venue().screens[0]?.x, unanswered]).toEqual([expect.closeTo(0.32), []]);
});

test('an import waits for its review, and gives way to an edit made meanwhile', async () => {
  const { venue, storage } = await open();
  const file = new File([JSON.stringify(collectionOf(chapel))], 'layouts.json');
  // Uploads the file and waits for the review to appear; nothing is replaced until "Use imported
  // layouts" is pressed.
  const choose = async () => {
    await userEvent.upload(document.querySelector('input[type=file]') as Element, file);
    await reads('1 imported venues will replace 1 current venues');
  };
  await choose();
  await button('Add stage screen').click();
  await button('Use imported layouts').click();
  await reads('Layouts changed during review');
  // The refused import leaves the added stage screen in place. The second round has no edit in
  // between and goes through.
  expect(venue().screens).toHaveLength(6);
  await choose();
  await button('Use imported layouts').click();
  await reads('Imported layouts are unsaved');
  // Taking an import changes the layout in the desk but writes nothing to storage, so the key is
  // still unset.
  expect([venue(), storage.get(KEY)]).toEqual([chapel, undefined]);
});

test('64 screens of one feed cost one picture, painted again only when the feed changes', async () => {
  const [screen] = chapel.screens;
  // Copies one screen 64 times with its own id and name but the same outputId, so all tiles share
  // a single feed. If the preset had no first screen the list would be empty, and the wait for 64
  // pictures would fail.
  const many = Array.from({ length: 64 }, (_, n) => (screen ? [{ ...screen, id: `s${n}`, name: `S${n}` }] : [])).flat();
  await loadFaces();
  const { shell } = await open({ ...chapel, screens: many });
  const pictures = () => [...document.querySelectorAll('img')].map(({ src }) => src);
  await expect.poll(pictures).toHaveLength(64);
  const [before] = pictures();
  // Counts calls to toDataURL, and is set up after the first pictures are there, so only later
  // painting is counted.
  const painted = vi.spyOn(HTMLCanvasElement.prototype, 'toDataURL');
  onTestFinished(() => painted.mockRestore());
  await button('S0').click();
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  shell.run(stepCue, -1);
  // Selecting a tile, moving it and stepping the cue selection all leave the feed as it was, so
  // nothing is painted.
  expect(painted).toHaveBeenCalledTimes(0);
  shell.run(takeSelected);
  await expect.poll(pictures).not.toContain(before);
  // One call for 64 tiles: the painter belongs to the feed, and the tiles share its address.
  expect(painted).toHaveBeenCalledTimes(1);
  shell.run(toggleBlackout);
  // Blackout replaces the pictures with words, though the painted address may still be held.
  await expect.poll(pictures).toEqual([]);
});

test('a recalled snapshot is saved, and its countdown runs on from where it stood', async () => {
  const { shell, desk, storage } = await open();
  const section = screensSection(desk, shell);
  // Every screen gets a feed, because the confidence preview draws its widgets, and so the
  // countdown, only for a screen that has one.
  const venue = { ...chapel, screens: chapel.screens.map((screen) => ({ ...screen, outputId: 'output-projection' })) };
  // Starts from a real capture and overrides some members, so the snapshot keeps whatever else the
  // section expects. Selecting stage-1 brings its widgets into the panel, where the timer is read
  // at the end.
  const saved = {
    ...section.capture(),
    collection: collectionOf(venue),
    selectedId: 'stage-1',
    displayMode: 'physical',
    timer: { elapsedMilliseconds: 60_000, running: true },
  } as const;
  expect(() => section.validate({ ...saved, displayMode: 'both' })).toThrow('Invalid Screens snapshot');
  // Restoring resolves to a list of notices for the operator; here there is one, as the snapshot
  // asks for physical displays and none have been detected.
  expect(await section.restore(saved)).toEqual([
    'Screens: detect displays to restore unavailable physical assignments',
  ]);
  // Unlike an import, a recalled snapshot is stored at once. The comparison is of text, so the
  // order of members counts too.
  expect(storage.get(KEY)).toBe(JSON.stringify(saved.collection));
  await reads('Saved layout');
  // Only the minutes are matched, because the clock is running and the seconds change between
  // polls. A countdown that had lost its 60 seconds would start from its full length.
  await expect.poll(() => page.getByRole('timer').query()?.textContent).toMatch(/^03:/);
});
