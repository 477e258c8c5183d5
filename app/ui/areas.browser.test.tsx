/*
 * Drives the whole console in a real browser, with its areas drawn together, to check what they do
 * to one another. Each test sets a window size, draws a console, brings it into a state by
 * operations or by clicks and keys, and then looks at the page, the shell's state or the storage.
 * The window sizes matter, since several tests measure where things end up.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { areas } from './areas.ts';
import { changeCompositor } from './compositor/operations/layers.ts';
import { defaultMixerLayout } from './mixer/model/default-layout.ts';
import { changeMixer } from './mixer/operations/change-mixer.ts';
import { layerOfKind } from './program/model/new-layer.ts';
import { renamePlaylist } from './queue/operations/playlists.ts';
import { createMemoryStore } from './shell/engine/memory-storage.ts';
import { replaceOwnerSnapshotLibrary } from './shell/engine/snapshot-store.ts';
import { placePanel } from './shell/operations/panels.ts';
import { openWorkspace } from './shell/operations/workspace.ts';
import { drawConsole } from './testing/draw-console.tsx';

/**
 * Exact, so that 'Play' doesn't also find buttons whose names merely contain it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('a playing composition stores nothing, and doesn’t draw the frame', async () => {
  await page.viewport(1440, 960);
  const storage = createMemoryStore();
  // The frame draws each bar whenever it is drawn itself.
  const bar = vi.fn(() => null);
  // An extra area whose bar draws nothing but counts its calls, and so the frame's draws.
  const shell = drawConsole([...areas, { name: 'counter', bar }], storage);
  const layers = [layerOfKind('animated-title', 'title')];
  shell.run(changeCompositor, { layers, name: 'Rehearsal', playing: false, origin: null, time: 0 });
  shell.run(openWorkspace, 'compositor', 'Compositor');
  await expect.element(page.getByLabelText('Timeline playhead')).toBeVisible();
  await button('Play').click();
  // Everything in the storage as one string, whichever key the workspace is kept under.
  const saved = () => JSON.stringify(storage.keys().map((key) => storage.get(key)));
  // Pressing Play does store something. Waiting for that here keeps this write out of the count
  // that starts below.
  await expect.poll(saved).toMatch(/"compositionName":"Rehearsal","compositionPlaying":true/);

  const writes = vi.spyOn(storage, 'set');
  bar.mockClear();
  // Read from the page each time, since the position moves while the composition plays.
  const playhead = () => Number(page.getByLabelText('Timeline playhead').element().ariaValueNow);
  const from = playhead();
  // Proves that playback really advanced. Without it, a composition that stood still would pass as
  // well.
  await expect.poll(playhead).toBeGreaterThan(from + 1);
  // Both lists of calls are compared at once, so a failure shows what was drawn or written.
  expect([bar.mock.calls, writes.mock.calls]).toEqual([[], []]);
});

/**
 * Saves a snapshot named 'Opening' through the page and returns once the message confirms it.
 */
async function openWithSnapshot() {
  await page.viewport(1440, 960);
  const shell = drawConsole(areas);
  // The snapshot library is kept by account outside the drawn console, so it is emptied afterwards
  // or the next test would find 'Opening' in it.
  onTestFinished(() => replaceOwnerSnapshotLibrary(shell.account.email, []));
  await button('Snapshot').click();
  await page.getByLabelText('Snapshot name').fill('Opening');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Opening saved across all tabs')).toBeVisible();
  return shell;
}

test('a saved snapshot leaves nothing in the way, and Enter is TAKE again', async () => {
  const shell = await openWithSnapshot();
  // The name field has to be gone first, or the Enter below could still land in it.
  await expect.element(page.getByLabelText('Snapshot name')).not.toBeInTheDocument();
  await userEvent.keyboard('{Enter}');
  expect(shell.state.program.liveCue.title).toBe('Blessed Assurance');
});

test('nothing of the last project can be undone into the next', async () => {
  const shell = await openWithSnapshot();
  await button('Opening').click();
  // Shows that there was a recall to undo, which gives the disabled button at the end its meaning.
  await expect.element(button('Undo recall')).toBeEnabled();

  await button('File').click();
  await page.getByRole('menuitem', { name: 'New Project' }).click();
  await button('Continue').click();
  await expect.element(page.getByText('New project', { exact: true }).first()).toBeVisible();
  // One change that belongs to the new project, so that the first undo has something to take back.
  shell.run(renamePlaylist, 'Easter');
  // Two undos: the first turns 'Easter' back into 'Service', and the second would reach into the
  // last project if its history had survived.
  await userEvent.keyboard('{Control>}zz{/Control}');
  expect(shell.state.queue.playlists).toMatchObject([{ name: 'Service', cues: [] }]);
  await expect.element(button('Undo recall')).toBeDisabled();
});

test('a stray S hides the words, and the monitors say how to get them back', async () => {
  await page.viewport(1440, 960);
  const shell = drawConsole(areas);
  await userEvent.keyboard('s{Enter}');
  // The button can be found only if the S took effect, so this click checks both halves of the
  // test's name.
  await button('Clean stream: words hidden').click();
  expect(shell.state.program.streamClean).toBe(false);
});

test('a panel that is brought back is in sight, also where a small window has no room for it', async () => {
  await page.viewport(1024, 700);
  const shell = drawConsole(areas);
  shell.run(openWorkspace, 'streaming', 'Streaming');
  await expect.element(button('Go Live')).toBeVisible();
  // The count is part of the exact name, so this also requires that two windows start out hidden.
  await button('Hidden windows 2').click();
  await page.getByRole('menuitem', { name: 'Show Encoder Setup' }).click();
  // A ratio of 1 asks for the whole button in view, not just an edge of it.
  await expect.element(button('Hide Encoder Setup')).toBeInViewport({ ratio: 1 });
});

test.each([
  ['live', 'live-playlist', 'Live Source'],
  ['library', 'library-content', 'Content Library'],
] as const)('in %s, a list that was pulled large leaves the monitors free', async (workspace, panel, label) => {
  await page.viewport(1440, 960);
  const shell = drawConsole(areas);
  // Higher than the 960 pixel window, so the layout has to limit the stored size.
  shell.run(placePanel, panel, { width: '900px', height: '1200px' });
  shell.run(openWorkspace, workspace, label);
  await expect.element(button(`Minimize ${label}`)).toBeVisible();
  const list = document.querySelector(`[data-panel="${panel}"]`)?.getBoundingClientRect();
  const monitors = page.getByRole('region', { name: 'Program', exact: true }).element().getBoundingClientRect();
  // The list must end to the left of the monitors. A panel that isn't found gives undefined, which
  // fails here too.
  expect(list?.right).toBeLessThan(monitors.left);
  expect(list?.bottom).toBeLessThan(960);
});

test('beside the recorder the faders stay long, and the master’s mute in sight', async () => {
  await page.viewport(1440, 960);
  const shell = drawConsole(areas);
  // Opens the song panel on top of the default layout, which puts the recorder beside the faders.
  shell.run(changeMixer, { ...defaultMixerLayout(() => crypto.randomUUID()), songPanelOpen: true });
  shell.run(openWorkspace, 'audio', 'Audio');
  await expect.element(page.getByRole('region', { name: 'Multitrack Recorder' })).toBeVisible();
  await expect.element(button('Mute master')).toBeInViewport({ ratio: 1 });
  const fader = page.getByRole('slider', { name: 'Track 1 fader' });
  await expect.element(fader).toBeInViewport({ ratio: 1 });
  // In CSS pixels: being in view isn't enough, since a squashed fader would be as well.
  expect(fader.element().clientHeight).toBeGreaterThan(120);
});
