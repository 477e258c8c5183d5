import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  assertRemoteCommand,
  listRemoteCommands,
  type RemoteCommand,
  type RemoteScope,
  remoteScopes,
} from '../../../../shared/remote-command.ts';
import type { PhoneResult } from '../../../../shared/remote-relay.ts';
import { createMemoryStore } from '../../../shell/engine/memory-storage.ts';
import { draw } from '../../../testing/draw.ts';
import { PAIRING_KEY, Phone } from '../../engine/phone/phone.ts';
import { fullState } from '../../testing/full-state.ts';
import { PhonePage } from './phone-page.tsx';

/** The page before a computer whose state the test writes. Real relays are met in `phone-line.test.ts`. */
async function open(scopes: readonly RemoteScope[] = remoteScopes) {
  // The fields are read at each request, so a test can replace `state` or flip `answers` midway.
  const computer = { state: fullState(), sent: [] as RemoteCommand[], results: [] as PhoneResult[], answers: true };
  const fetch: typeof globalThis.fetch = async (_, request) => {
    const { action, id, command } = JSON.parse(String(request?.body));
    // The check comes before the recording, so a command that makes it throw is never counted as
    // sent.
    if (action === 'command') {
      assertRemoteCommand(command);
      computer.sent.push(command);
      computer.results.push({ id, ok: true, message: '' });
    }
    // Results are held back, not dropped: they keep piling up in `computer.results`, and the first
    // answer after `answers` turns true delivers them together. Until then a command stays under
    // way.
    const results = computer.answers ? computer.results : [];
    return Response.json({ scopes, connected: true, state: computer.state, stateTag: '', ticket: 'a.1', results });
  };
  const storage = createMemoryStore();
  // The pairing must be stored before the `Phone` is made, so that it finds itself paired and
  // skips the approval.
  await storage.set(PAIRING_KEY, { session: 'a', device: 'b', deviceToken: 'c' });
  const phone = new Phone({ fetch, storage, fragment: { read: () => '', remove: () => {} } });
  // Registered before anything can fail, so the phone is closed even when the test doesn't pass.
  onTestFinished(() => phone.close());
  draw(<PhonePage phone={phone} />);
  // Tests may act at once after `open`, because the first answer has been drawn by then.
  await expect.element(page.getByText('Connected')).toBeVisible();
  return computer;
}

const tab = (name: string) => page.getByRole('tab', { name }).click();
/**
 * The name must match in full; by default a part of it would do, and "Black" would also find
 * "Blackout".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const all = <T extends HTMLElement>(selector: string) => [...document.querySelectorAll<T>(selector)];

/**
 * Each entry is a tab, followed where needed by the button to press inside it. `['Lights',
 * 'Groups']` opens Lights and then Groups.
 */
const ways = [
  ['Live'],
  ['Cues'],
  ['Library'],
  ['Library', 'Scripture'],
  ...['Backgrounds', 'Timers', 'Scoreboards', 'Q&A', 'Effects', 'Uploads'].map((name) => ['More', name]),
  ['Sound'],
  ['Sound', 'Pan'],
  ...['Scenes', 'Timelines', 'Groups', 'Fixtures'].map((name) => ['Lights', name]),
  ['Guests'],
];

/**
 * Goes through the ways with the first state, then changes the state and visits two places again.
 * Layers has to come second since it takes the place of Cues, and a timeline offers either Pause
 * or Resume, not both at once.
 */
async function visitAll(computer: Awaited<ReturnType<typeof open>>, look: (way: string) => unknown): Promise<void> {
  async function visit([name = '', section]: readonly string[]): Promise<void> {
    await tab(name);
    if (section) await button(section).click();
    // What lies in a closed drawer has no size and can't be focused, so drawers are opened before
    // `look` runs.
    for (const drawer of all<HTMLDetailsElement>('details')) drawer.open = true;
    await look(`${name} ${section}`);
  }
  for (const way of ways) await visit(way);
  computer.state = fullState(true);
  for (const way of [['Layers'], ['Lights', 'Timelines']]) await visit(way);
}

test('every command can be reached, and is one that the computer takes', async () => {
  await page.viewport(390, 844);
  const computer = await open();
  await visitAll(computer, async () => {
    // Only controls that send commands carry `data-under-way`. Submit buttons are left out because
    // they need text first; the fields below send it with Enter.
    for (const press of all('button[data-under-way]:not([type="submit"])')) press.click();
    for (const list of all<HTMLSelectElement>('select[data-under-way]'))
      await userEvent.selectOptions(list, list.options[1] ?? []);
    // A range moves by one step with the arrow key, while a text field gets a "1" and Enter. File
    // fields are skipped, as typing can't fill them.
    for (const field of all<HTMLInputElement>('input:not([type="file"])')) {
      field.focus();
      await userEvent.keyboard(field.type === 'range' ? '{ArrowLeft}' : '1{Enter}');
    }
  });
  // Sending takes a moment, so the list is polled. Comparing sorted sets of types makes the order
  // of visits irrelevant, and fails both for a type that no control sends and for one that isn't
  // listed.
  const types = () => [...new Set(computer.sent.map(({ type }) => type))].sort();
  await expect.poll(types).toEqual(
    listRemoteCommands()
      .map(({ type }) => type)
      .sort(),
  );
  // With a cue's name it would be refused as soon as Preview has moved on.
  expect(computer.sent).toContainEqual({ type: 'queue.blackout', value: true });
  // The id has lost the "scene:" that it carries in the catalog.
  expect(computer.sent).toContainEqual({ type: 'light.scene', id: 'warm' });
  expect(computer.sent).toContainEqual({ type: 'light.group', id: 'item-1', value: 0.79, expected: 'Back' });
});

test.each([
  [360, 640],
  [640, 360],
])('at %i x %i everything fits the screen and a thumb', async (width, height) => {
  await page.viewport(width, height);
  await visitAll(await open(), (way) => {
    // Collects the controls that break a rule, so that a failure names them together and not just
    // the first.
    const unfit = all('button, select, summary, input:not([type="file"])').filter((control) => {
      const box = control.getBoundingClientRect();
      // The lines of a song scroll in their own list, so they may reach below the screen. The
      // other controls on Live may not.
      const mustBeSeen = way.startsWith('Live') && !control.closest('ol');
      const isCut = box.left < 0 || box.right > width || (mustBeSeen && box.bottom > height);
      // Safari on iPhone zooms in when a field with text smaller than 16 pixels gets the focus.
      const zooms = control.matches('input, select') && Number.parseFloat(getComputedStyle(control).fontSize) < 16;
      // The shorter side counts: a control of 120 by 40 fails because 40 is below 44. A
      // `scrollWidth` above `clientWidth` means that the label doesn't fit inside.
      return isCut || zooms || Math.min(box.width, box.height) < 44 || control.scrollWidth > control.clientWidth;
    });
    expect(unfit.map((control) => `${way}: ${control.ariaLabel ?? control.textContent}`)).toEqual([]);
  });
});

test('a scroll or a tap leaves a fader alone; held, it stays under the finger, and its last value is sent', async () => {
  await page.viewport(360, 640);
  // With one scope allowed, Sound is the only tab and therefore open without a tap.
  const computer = await open(['audio']);
  expect(all('[role="tab"]').map(({ textContent }) => textContent)).toEqual(['Sound']);
  const input = page.getByLabelText('Pastor', { exact: true });
  const fader = input.element().parentElement;
  // The events must bubble, because React listens at the root. One `pointerId` makes them a single
  // finger.
  const point = (type: string, clientX: number, clientY = 0) =>
    fader?.dispatchEvent(new PointerEvent(type, { bubbles: true, pointerId: 9, clientX, clientY }));
  // The first gesture goes 40 pixels down and is cancelled, as when the browser takes over a
  // scroll. The second moves 2 pixels and lifts, which is a tap. That neither sent anything shows
  // in the count of commands further down.
  for (const [x, y, end] of [
    [110, 40, 'pointercancel'],
    [102, 0, 'pointerup'],
  ] as const) {
    point('pointerdown', 100);
    point('pointermove', x, y);
    point(end, x, y);
  }
  // Up and down stay with the browser for scrolling, while sideways movement reaches the fader.
  expect(getComputedStyle(fader ?? document.body).touchAction).toBe('pan-y');

  point('pointerdown', 300);
  // Thirty moves from 290 to 0 end in two commands, so values in between are skipped, but the last
  // one, 0, must arrive.
  for (let x = 290; x >= 0; x -= 10) point('pointermove', x);
  await expect.poll(() => computer.sent.at(-1)).toEqual({ type: 'audio.fader', id: 'item-0', value: 0 });
  expect(computer.sent).toHaveLength(2);
  // The computer now says 0.5 while the finger still holds 0. Master reaching 0.3 proves that this
  // state has been drawn; without that wait, the next check could pass too early.
  computer.state = { audio: { name: '', master: 0.3, items: [{ id: 'item-0', name: 'Pastor', value: 0.5 }] } };
  await expect.element(page.getByLabelText('Master', { exact: true })).toHaveValue('0.3');
  await expect.element(input).toHaveValue('0');
  // Once the finger lifts, the fader follows the computer again and goes to 0.5.
  point('pointerup', 0);
  await expect.element(input).toHaveValue('0.5');
});

test('of two quick taps on LINES + only the first names the page that was seen', async () => {
  await page.viewport(390, 844);
  const computer = await open();
  // Without results the first command is still waiting at the second tap, and that is what makes
  // the page leave out the `id`.
  computer.answers = false;
  await button('LINES +').dblClick();
  const turn = { type: 'queue.lines.next', expected: 'item-0' };
  await expect.poll(() => computer.sent).toEqual([{ ...turn, id: '0' }, turn]);
});

test('a press shows that it is under way and is sent once; a field keeps what is being typed', async () => {
  await page.viewport(390, 844);
  const computer = await open();
  computer.answers = false;
  // Of three clicks only the first is sent, as the comparison below shows; the others fall while
  // it is under way.
  await button('TAKE').tripleClick();
  await expect.element(button('TAKE')).toHaveAttribute('data-under-way', 'true');
  computer.answers = true;
  await expect.element(button('TAKE')).toHaveAttribute('data-under-way', 'false');
  expect(computer.sent).toEqual([{ type: 'queue.take', id: 'item-1', expected: 'item-1' }]);

  await tab('Library');
  const search = page.getByLabelText('Search the library');
  await search.fill('grace');
  // The text is typed but not sent, and then a state with the older query "gr" arrives. "Nothing
  // found" shows that it was drawn, so the field had its chance to be overwritten and kept
  // "grace".
  computer.state = { queues: { name: 'Live control', items: [], libraryQuery: 'gr' } };
  await expect.element(page.getByText('Nothing found')).toBeVisible();
  await expect.element(search).toHaveValue('grace');
  computer.state = { queues: { name: 'Live control', items: [], enabled: false } };
  await expect.element(page.getByText('Enable this area on the computer first')).toBeVisible();
});
