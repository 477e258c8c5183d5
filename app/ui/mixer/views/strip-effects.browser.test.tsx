/*
 * Drives the effects window in a real browser through an actual shell and checks the mixer state
 * after each gesture. `openEffects` draws the console and opens the window for one strip; tests
 * that need a given chain then set it by an operation instead of clicking it together. Real clicks
 * and keys come from the browser driver, while drags and wheel turns are dispatched as events with
 * exact distances, so that the resulting values can be compared as numbers.
 */
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { controlMidiId, resolveMidiControl } from '../../control/engine/midi-control-target.ts';
import { wetInsert } from '../../effects/model/builtin-insert.ts';
import { insertOf } from '../../effects/testing/rack.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import { mixer } from '../index.ts';
import { setChain } from '../operations/inserts.ts';
import { changeTrackRole } from '../operations/routing.ts';
import { StripEffects } from './strip-effects.tsx';

beforeEach(() => page.viewport(1440, 960));

const STRIP = 'audio-channel-1';
/**
 * Where the built-in chains are stored: the first test reads what was saved here, the last one
 * puts unreadable data here before drawing.
 */
const KEY = 'corvellan-builtin-v1:ruth%40church.test';
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * A locator searches the page when it is used, so it can be made before anything is drawn.
 */
const search = page.getByRole('combobox', { name: 'Add effect to Voice' });

/**
 * Without an argument each call gets a new store, so no chains pass from one test to the next.
 * `chain` reads the state anew at each call; a strip without a chain gives an empty list.
 */
async function openEffects(storage = createMemoryStore()) {
  const { workspace } = tabOf('audio', 'Audio', <StripEffects stripId={STRIP} label="Voice" />);
  const shell = drawConsole([tabOf('live', 'Live'), { ...mixer, workspace }], storage);
  await page.getByRole('tab', { name: 'Audio' }).click();
  await button('Voice effects').click();
  return { shell, chain: () => shell.state.mixer.chains[STRIP] ?? [] };
}

/** A hand that presses in the middle of the element and moves by these ways. */
function pull(element: Element, ways: readonly (readonly [x: number, y: number, shiftKey?: boolean])[]): void {
  const { left, top, width, height } = element.getBoundingClientRect();
  const hand = { bubbles: true, clientX: left + width / 2, clientY: top + height / 2, shiftKey: false };
  element.dispatchEvent(new PointerEvent('pointerdown', hand));
  // Each way is relative to the place reached before, not to the start. Shift falls back to false
  // unless a way sets it, so it doesn't carry over to the next one.
  for (const [x, y, shiftKey = false] of ways) {
    Object.assign(hand, { clientX: hand.clientX + x, clientY: hand.clientY + y, shiftKey });
    element.dispatchEvent(new PointerEvent('pointermove', hand));
  }
  element.dispatchEvent(new PointerEvent('pointerup', hand));
}

test('a chain is built by keys and mouse, moved, bypassed, removed, taken back and stored', async () => {
  const storage = createMemoryStore();
  const { shell, chain } = await openEffects(storage);
  // A bypassed effect is written in parentheses, so order and bypass are checked in one
  // comparison.
  const kinds = () => chain().map(({ kind, bypass }) => (bypass ? `(${kind})` : kind));
  await search.fill('delay');
  // Waiting for the count makes sure that the arrow keys step through the filtered list and not
  // the full one.
  await expect.element(page.getByLabelText('Effects shown')).toHaveTextContent('2 effects & instruments');
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}');
  await expect.element(page.getByRole('heading', { name: 'Ping-Pong Delay' })).toBeVisible();
  await button('Show effect library').click();
  await page.getByRole('option', { name: 'Corvellan Reverb' }).click();

  await button('Corvellan Reverb').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Move effect up' }).click();
  await page.getByLabelText('Enable Corvellan Ping-Pong Delay on Voice').click();
  await page.getByLabelText('Enable Parametric EQ on Voice').click();
  // The equaliser switched off above isn't in this list, since it belongs to the channel; its
  // bypass is checked in the stored record below.
  expect(kinds()).toEqual(['reverb', '(ping-pong)']);

  await button('Remove Corvellan Reverb').click();
  await button('Yes, delete').click();
  await expect.element(page.getByText('Select an effect to edit its controls.')).toBeVisible();
  expect(kinds()).toEqual(['(ping-pong)']);
  await userEvent.keyboard('{Control>}z{/Control}');
  // Undo must bring the reverb back to its old place before the delay, not to the end.
  await expect.poll(kinds).toEqual(['reverb', '(ping-pong)']);
  // Saving runs after the change, so the store is polled. The record holds the chains and the
  // equaliser bypasses.
  await expect.poll(() => storage.get(KEY)).toEqual({ chains: shell.state.mixer.chains, eqBypass: { [STRIP]: true } });

  // Sixteen is the most a strip takes. One more is refused with a message, and the chain must stay
  // as it was. The ids differ so that the inserts can be told apart.
  const sixteen = Array.from({ length: 16 }, (_, id) => ({ ...insertOf('gain'), id: `${id}` }));
  shell.run(setChain, STRIP, sixteen);
  await search.fill('verb');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('This track already has 16 additional Corvellan effects')).toBeVisible();
  expect(chain()).toEqual(sixteen);
});

test('a knob takes hand, wheel, keys, number and controller; its editor has undo and two sides', async () => {
  const { shell, chain } = await openEffects();
  shell.run(setChain, STRIP, [insertOf('gain')]);
  await button('Corvellan Gain').click();
  const trim = () => chain()[0]?.values.input;
  const knob = page.getByRole('slider', { name: 'Corvellan Gain Input trim (dB) dial' });

  // Up and right both raise the value: 8 for each plain move of 25 pixels, then 2.4 for 75 pixels
  // with shift, a tenth of the plain rate. Together that is 18.4, and one undo takes back the
  // whole drag.
  pull(knob.element(), [
    [0, -25],
    [25, 0],
    [0, -75, true],
  ]);
  expect(trim()).toBe(18.4);
  await button('Undo').click();
  expect(trim()).toBe(0);
  await button('Redo').click();
  // The double click must bring the dial down from 18.4, since the small steps after it end at
  // 1.4. It also moves the focus from the Redo button to the dial, which the keys need.
  await knob.dblClick();
  knob.element().dispatchEvent(new WheelEvent('wheel', { deltaY: -100 }));
  await userEvent.keyboard('{PageUp}{ArrowDown}');
  expect(trim()).toBe(1.4);

  // The button names the side in use. This press goes from A to B, where the controller's top
  // value 127 sets 24; back on A the old 1.4 must still stand, and B must have kept its 24.
  await button('A/B: A').click();
  resolveMidiControl(controlMidiId(knob.element() as HTMLElement))?.apply(127);
  await button('A/B: B').click();
  expect(trim()).toBe(1.4);
  await button('A/B: A').click();
  expect(trim()).toBe(24);

  await page.getByRole('spinbutton', { name: 'Corvellan Gain Gain (dB)' }).fill('-12.3');
  await userEvent.keyboard('{Enter}');
  // The typed -12.3 lands on the nearest half decibel.
  expect(chain()[0]?.values.gain).toBe(-12.5);
  await button('Reset').click();
  expect(chain()).toEqual([insertOf('gain')]);
});

test('a starting point keeps the dry voice out of a return', async () => {
  const { shell, chain } = await openEffects();
  shell.run(setChain, STRIP, [wetInsert(insertOf('reverb'))]);
  shell.run(changeTrackRole, STRIP, 'send');
  await button('Corvellan Reverb').click();
  await page.getByRole('combobox', { name: 'Starting points' }).selectOptions('Wide hall');
  // The preset brings its time of 4 but must leave `mix` at 1, as a return should carry no dry
  // sound. Reset likewise goes back to the wet insert and not to the plain one.
  expect(chain()[0]?.values).toMatchObject({ time: 4, mix: 1 });
  await button('Reset').click();
  expect(chain()).toEqual([wetInsert(insertOf('reverb'))]);
});

test('a knob is the same in a window of its own', async () => {
  const { shell, chain } = await openEffects();
  shell.run(setChain, STRIP, [insertOf('gain')]);
  await button('Corvellan Gain').click();
  // The element itself is held, because it moves into another window's document. The controller id
  // is taken before the move and must still find the dial after it.
  const knob = page.getByRole('slider', { name: 'Corvellan Gain Gain (dB) dial' }).element() as HTMLElement;
  const learned = controlMidiId(knob);
  await button('Move to another screen').click();
  await expect.poll(() => knob.ownerDocument !== document && knob.checkVisibility()).toBe(true);

  // Each turn starts from the value before it. The dial runs from -60 to 18, so 78 in all; 75
  // pixels upward add half of that, 39, which gives -21. One wheel step adds 1, and End goes to
  // the top.
  const turns = [
    [() => resolveMidiControl(learned)?.apply(0), '-60'],
    [() => pull(knob, [[0, -75]]), '-21'],
    [() => knob.dispatchEvent(new WheelEvent('wheel', { deltaY: -100 })), '-20'],
    [() => knob.dispatchEvent(new KeyboardEvent('keydown', { key: 'End', bubbles: true })), '18'],
  ] as const;
  for (const [turn, value] of turns) {
    turn();
    await expect.poll(() => knob.ariaValueNow).toBe(value);
  }
  expect(chain()[0]?.values.gain).toBe(18);
});

test("a channel's own equaliser gains a band by a double click, which is then dragged, nudged and narrowed", async () => {
  const { shell } = await openEffects();
  const bands = () => shell.state.mixer.channels[0]?.eq ?? [];
  const before = bands().length;
  await button('Parametric EQ').click();
  const curve = page.getByRole('group', { name: 'EQ response' });
  const { width, height } = curve.element().getBoundingClientRect();
  await curve.dblClick({ position: { x: width / 2, y: height / 4 } });
  // The middle of the width is 632 Hz because the axis is logarithmic: the square root of 20 ×
  // 20,000. A quarter of the height from the top is 12 dB. The precision of -1.3 allows just under
  // 10 Hz of difference, 0 allows half a decibel.
  expect(bands()[before]).toMatchObject({ frequency: expect.closeTo(632, -1.3), gain: expect.closeTo(12, 0) });

  const handle = button(`EQ band ${before + 1}`);
  await handle.click();
  // A pull by the full width and height goes past the corner, so the band stops at 20,000 Hz and
  // the lowest gain. Arrow right then changes nothing, arrow up lifts the gain to -23.5, and the
  // wheel narrows the band.
  pull(handle.element(), [[width, height]]);
  await userEvent.keyboard('{ArrowRight}{ArrowUp}');
  handle.element().dispatchEvent(new WheelEvent('wheel', { deltaY: -100, bubbles: true }));
  expect(bands()[before]).toMatchObject({ frequency: 20_000, gain: -23.5, q: 0.74 });
});

test('chains that cannot be read are set aside, with a word', async () => {
  const storage = createMemoryStore();
  // A number where a list of inserts belongs makes the record unreadable. It must be there before
  // the console is drawn, as it is read at the start.
  await storage.set(KEY, { chains: { [STRIP]: 5 }, eqBypass: {} });
  const { shell } = await openEffects(storage);
  expect(shell.state.activity.earlier).toContain('Saved built-in effects could not be loaded; saved data preserved');
  // The unreadable record is kept unchanged under a second key.
  await expect.poll(() => storage.get(`${KEY}:corrupt`)).toEqual({ chains: { [STRIP]: 5 }, eqBypass: {} });
});
