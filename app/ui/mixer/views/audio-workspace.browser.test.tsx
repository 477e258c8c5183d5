/*
 * Drives the mixer in a real browser and compares what is on the page with what the shell's state
 * holds. Most tests begin with `open`, which draws a console with the default layout; the missing
 * output test builds its own, because it needs the engines and a second tab. Controls are found by
 * their accessible names, so changing a label in a view can break a test here. Stubs and stored
 * records that would outlast a test are removed when it finishes.
 */
import { openDB } from 'idb';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { midiControlDocuments } from '../../shell/engine/controls.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { hidePanel } from '../../shell/operations/panels.ts';
import { TroubleBar } from '../../shell/views/trouble-bar.tsx';
import { drawConsole, openConsole, tabOf } from '../../testing/draw-console.tsx';
import { outputMonitor } from '../engine/output-monitor.ts';
import { mixer } from '../index.ts';
import { MOST_CHANNELS } from '../model/channel.ts';
import { defaultMixerLayout } from '../model/default-layout.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { growChannelList } from '../operations/tracks.ts';

/**
 * Exact matching keeps "Move Track 1" from also finding a name such as "Move Track 10".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const pick = (name: string) => page.getByRole('menuitem', { name, exact: true }).click();
const rightClick = (name: string) => button(`Move ${name}`).click({ button: 'right' });

async function open() {
  // The number of strips in sight depends on the window, so its size is fixed first.
  await page.viewport(1440, 960);
  const shell = drawConsole([mixer]);
  shell.run(changeMixer, defaultMixerLayout(randomUuid));
  // Waits until the first strip is drawn, so that a test can act as soon as this returns.
  await expect.element(button('Move Track 1')).toBeVisible();
  // Names are read afresh at each call; a list taken once would not show later changes.
  return { shell, names: () => shell.state.mixer.channels.map(({ name }) => name) };
}

test('selected strips are dragged together, one by the keys, and Ctrl+Z puts them back', async () => {
  const { names } = await open();
  const before = names();
  for (const name of ['Track 1', 'Track 2']) await page.getByLabelText(`Select track ${name}`).click();
  // Only Track 1 is dragged, but Track 2 is selected too and goes with it. Both land behind Track
  // 4 and keep their own order.
  await userEvent.dragAndDrop(button('Move Track 1'), page.getByLabelText('Select track Track 4'));
  expect(names().slice(0, 4)).toEqual(['Track 3', 'Track 4', 'Track 1', 'Track 2']);
  // One undo has to restore the whole move, not one strip at a time.
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(names()).toEqual(before);
  // Delay starts as the last of eight, at index 7. Two steps left bring it to index 5 and push Bus
  // 2 and Reverb to 6 and 7.
  await userEvent.type(button('Move Delay'), '{Alt>}{ArrowLeft}{ArrowLeft}{/Alt}');
  expect(names().slice(5)).toEqual(['Delay', 'Bus 2', 'Reverb']);
});

test('a loop is refused at the check box that would make it', async () => {
  await open();
  // Searched within the strip's group, because other strips have such a button too. The pattern
  // matches only the start, as the rest of the name lists the current targets.
  const outputsOf = (name: string) =>
    page.getByRole('group', { name, exact: true }).getByRole('button', { name: /^Output/ });
  await outputsOf('Bus 1').click();
  await page.getByLabelText('Bus 1 output to Bus 2').click();
  await userEvent.keyboard('{Escape}');
  await expect.element(outputsOf('Bus 1')).toHaveAccessibleName('Output: Master, Bus 2');
  await outputsOf('Bus 2').click();
  // Bus 1 already feeds Bus 2, so this connection would close the circle. The box must stay
  // unchecked as well as raise the alert.
  await page.getByLabelText('Bus 2 output to Bus 1').click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Audio routing loop: choose another source');
  await expect.element(page.getByLabelText('Bus 2 output to Bus 1')).not.toBeChecked();
});

test('a track set and a preset are kept outside the project, and a broken one blocks no other', async () => {
  const { shell, names } = await open();
  await rightClick('Reverb');
  await pick('Save as Track Set…');
  await page.getByLabelText('Track Set name').fill('Hall');
  await button('Save Track Set').click();
  // Saving is asynchronous. Waiting for its message ensures that the database and its store exist
  // before the test opens them; opening a database that does not exist would create one without
  // the store.
  await expect.poll(() => shell.state.activity.latest).toBe('Hall Track Set saved');
  const library = await openDB('corvellan-audio-track-sets');
  // A record with nothing but an id plays the unreadable set, which must be counted and left out
  // while Hall stays usable.
  await library.put('sets', { id: 'broken' });
  // IndexedDB outlives the test, so the sets are cleared, and the connection is closed even if
  // clearing fails.
  onTestFinished(() => library.clear('sets').finally(() => library.close()));

  await page.getByText('Audio Console').click({ button: 'right' });
  await pick('Add Track Set…');
  await expect.element(page.getByText('1 unreadable Track Set left out')).toBeVisible();
  await button('Hall 1 channels').click();
  // The default layout has eight channels, and the Hall set adds one.
  expect(names()).toHaveLength(9);

  await button('Delay effects').click();
  await button('Save Preset…').click();
  await page.getByRole('group', { name: 'Delay channel strip presets' }).getByRole('button', { name: 'Save' }).click();
  await expect.element(page.getByText('Saved Delay')).toBeVisible();
  await button('Close').click();
  await button('Track 1 effects').click();
  await page.getByRole('combobox', { name: 'Channel strip preset' }).selectOptions('Delay');
  // The preset saved from the Delay strip must give Track 1 a chain with a single delay effect.
  await expect.poll(() => shell.state.mixer.chains['audio-channel-1']).toMatchObject([{ kind: 'delay' }]);
});

test('the foot leads to a missing output, though its panels were put away', async () => {
  await page.viewport(1440, 960);
  const usual = {
    kind: 'audiooutput',
    deviceId: 'default',
    label: 'Default',
    groupId: '',
    toJSON: () => ({}),
  } as const;
  // Stubbed before the console opens, so that device listing finds only the default output and
  // "speakers" counts as missing.
  const listing = vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue([usual]);
  onTestFinished(() => listing.mockRestore());
  const { shell, engines, close } = openConsole([tabOf('live', 'Live', <TroubleBar />), mixer]);
  onTestFinished(close);
  // With both panels hidden, the click on the message has to bring the output choice back into
  // view by itself.
  for (const id of ['audio-master', 'audio-mixer']) shell.run(hidePanel, id);
  // The state is set directly to a monitor that is switched on for a device outside the list,
  // without going through the controls.
  engines.get(outputMonitor).state.change({ enabled: true, deviceId: 'speakers' });
  await page.getByRole('button', { name: 'The monitor output is missing' }).click();
  await expect.element(page.getByLabelText('Monitor output device')).toBeVisible();
});

test('of 2048 channels only those in sight are drawn, and the last can be reached', async () => {
  const { shell } = await open();
  shell.run(growChannelList, MOST_CHANNELS);
  await expect.element(button('Move CH 10')).toBeVisible();
  // The distance is far beyond what is needed; the browser stops at the end of the row, where the
  // last strip must then be drawn.
  document.querySelector('[data-strip-row]')?.scrollTo(1e6, 0);
  await page.getByLabelText('CH 2048 mute').click();
  expect(shell.state.mixer.channels.at(-1)?.mute).toBe(true);
  // Fewer than 40 elements for 2048 channels shows that strips out of sight are not in the page.
  expect(document.querySelectorAll('[data-audio-track-id]').length).toBeLessThan(40);
});

test('a tool is the same living view in its own window, with undo and controllers, and comes back when that closes', async () => {
  const { names } = await open();
  // The spy still calls the real `window.open`, so a true window appears and can be taken from the
  // recorded results.
  const opening = vi.spyOn(window, 'open');
  onTestFinished(() => opening.mockRestore());
  await button('Tools').click();
  const field = page.getByLabelText('New audio bus or group name');
  await field.fill('Choir');
  // The elements themselves are kept, to show later that the same nodes moved to the other window
  // and were not drawn anew.
  const [input, add] = [field.element(), button('Add submix bus').element()];
  await button('Move to another screen').click();
  const popup: Window = opening.mock.results[0]?.value;
  expect(input.ownerDocument === popup.document && midiControlDocuments.has(popup.document)).toBe(true);

  // The button now lives in the popup's document, so the event is sent to the kept node. It must
  // bubble to reach listeners further up.
  add.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(names().at(-1)).toBe('Choir');
  // Undo is pressed inside the popup and must act on the same mixer: Choir goes, and Delay is last
  // again.
  add.dispatchEvent(new KeyboardEvent('keydown', { key: 'z', code: 'KeyZ', ctrlKey: true, bubbles: true }));
  expect(names().at(-1)).toBe('Delay');

  popup.close();
  // The return happens some time after closing, so the test polls until the same field is back in
  // the main document and attached.
  await expect.poll(() => input.ownerDocument === document && input.isConnected).toBe(true);
  await button('Add group').click();
  // Eight channels remain after the undo, so the new group is the ninth, which also shows that the
  // tools still work after their return.
  expect(names().at(-1)).toBe('Group master 9');
});
