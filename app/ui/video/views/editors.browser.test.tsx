/*
 * Drives the grade editor and the master effects panel in a real browser page. `hold` draws a view
 * inside a `Holder`, which keeps the value as an owner would and logs what it is told, so tests
 * can check both the last value and how many times one was handed over. Some tests dispatch raw
 * events in a row to get ahead of the next drawing; others use real clicks and keys and wait for
 * the outcome.
 */
import { type ReactNode, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { defaultMasterEffects, type MasterEffects } from '../../program/model/effects.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { ServicesContext } from '../../shell/views/use-services.ts';
import { draw } from '../../testing/draw.ts';
import { type ColorGrade, defaultColorGrade } from '../model/color-grade.ts';
import { validateMasterEffects } from '../model/master-effects.ts';
import { ColorGradeEditor } from './color-grade-editor.tsx';
import { MasterEffectsPanel } from './master-effects-panel.tsx';

/**
 * `heard` is passed in from outside so that the test can still read it after the view is gone.
 */
type HolderProps<T> = {
  readonly first: T;
  readonly heard: T[];
  readonly children: (value: T, onChange: (value: T) => void) => ReactNode;
};

/**
 * Stands in for the services the views ask for. Each request is answered with an empty list of
 * LUTs, so no test depends on a network. The store is shared by the tests of this file.
 */
const services = { storage: createMemoryStore(), fetch: async () => Response.json({ luts: [] }), bridge: undefined };

/**
 * Feeds each value back into the view, since these editors are controlled: without `setValue` a
 * second edit would start from the first value again.
 */
function Holder<T>({ first, heard, children }: HolderProps<T>) {
  const [value, setValue] = useState(first);
  return (
    <ServicesContext value={services}>
      {children(value, (next) => {
        heard.push(next);
        setValue(next);
      })}
    </ServicesContext>
  );
}

/**
 * `now` gives the last value heard and is undefined when there was none, which looks the same as a
 * grade that was reset; tests that care compare `heard` itself. `close` draws nothing in place of
 * the view and so unmounts it.
 */
async function hold<T>(first: T, view: HolderProps<T>['children']) {
  await page.viewport(1000, 1000);
  const heard: T[] = [];
  const show = draw(
    <Holder first={first} heard={heard}>
      {view}
    </Holder>,
  );
  return { heard, now: () => heard.at(-1), close: () => show(null) };
}

/**
 * Starts without a grade, so the first edit has to produce a whole one from the defaults.
 */
const gradeEditor = () =>
  hold<ColorGrade | undefined>(undefined, (value, onChange) => (
    <ColorGradeEditor title="Grade" initiallyOpen value={value} onChange={onChange} />
  ));
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });

/** A step of a drag, without a frame after it. */
function slide(name: string, to: number): void {
  // React notes values set on the element itself and would then ignore the input event as no
  // change. Calling the setter of the prototype goes round that, and the slider's handler runs.
  const slider = page.getByRole('slider', { name }).element();
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(slider, to);
  slider.dispatchEvent(new Event('input', { bubbles: true }));
}

test('steps within one frame are handed over as one whole grade, also when the editor goes', async () => {
  const { heard, close } = await gradeEditor();
  // Nothing is awaited between the two slides and closing, so both steps are still pending when
  // the editor unmounts. One entry in `heard` shows that they were joined and not lost.
  slide('Grade Exposure', 1);
  slide('Grade Tint', 0.5);
  close();
  expect(heard).toEqual([{ ...defaultColorGrade(), exposure: 1, tint: 0.5 }]);
});

test('an arrow key goes on from where the key before it led, though nothing was drawn yet', async () => {
  const { now, close } = await gradeEditor();
  const wheel = page.getByRole('slider', { name: 'gain color wheel' }).element();
  // Dispatched in one go, leaving no wait in which the wheel could be redrawn. Three steps of 0.02
  // make the expected 0.06 of red; starting from the drawn point each time would give 0.02.
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowRight'])
    wheel.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  close();
  expect(now()?.wheels.gain.rgb[0]).toBeCloseTo(0.06, 5);
});

test('“Reset all” leaves no grade, even with a step under way', async () => {
  const { heard, close } = await gradeEditor();
  slide('Grade Exposure', 1);
  // A direct click, because an awaited one would allow a frame in which the exposure step is
  // handed over first.
  (button('Reset all').element() as HTMLElement).click();
  close();
  expect(heard).toEqual([undefined]);
});

test('a wheel and a curve follow pointer and keys, which the workspace doesn’t hear', async () => {
  const { now } = await gradeEditor();
  const workspace = vi.fn();
  // Listens where a key would arrive if it bubbled all the way up. The last expectation of the
  // test covers the keys pressed on the wheel and on the curve point.
  window.addEventListener('keydown', workspace, { once: true });
  await page.getByRole('slider', { name: 'gain color wheel' }).click({ position: { x: 72, y: 48 } });
  await userEvent.keyboard('{ArrowRight}');
  // Polled since the grade may be handed over a little after the key press.
  await expect
    .poll(() => now()?.wheels.gain.rgb)
    .toEqual([0.52, -0.26, -0.26].map((level) => expect.closeTo(level, 1)));

  await button('Curves').click();
  await page.getByRole('group', { name: 'Luma curve editor' }).dblClick();
  await page.getByRole('slider', { name: 'Curve point 2' }).click();
  // Ten steps of 0.005 lift the output from about 0.5 to about 0.55. The precision of 1.5 allows a
  // deviation of roughly 0.016, enough for the double-click landing slightly off the middle.
  await userEvent.keyboard('{ArrowUp>10/}');
  expect(now()?.curves.luma[1]).toEqual({ x: expect.closeTo(0.5, 1.5), y: expect.closeTo(0.55, 1.5) });
  expect(workspace).not.toHaveBeenCalled();
});

const masterPanel = (first: MasterEffects) =>
  hold(first, (value, onChange) => (
    <aside style={{ marginLeft: 500 }}>
      <MasterEffectsPanel value={value} onChange={onChange} />
    </aside>
  ));

// The chain begins bypassed and empty; adding an effect has to lift the bypass, which is why
// `false` is expected below.
test('a chain takes six effects, and one panel makes way for the next', async () => {
  const { now } = await masterPanel({ bypass: true, items: [] });
  await button(/Master FX/).click();
  for (const name of ['Sepia', 'Noir', 'Invert', 'Vignette', 'Emboss', 'Sharpen'])
    await button(RegExp(`\\+ ${name}`)).click();
  await expect.element(button(/Duotone/)).toBeDisabled();
  // Noir was added second, so one move swaps it with sepia at the head of the chain.
  await button('Move noir up').click();
  expect(now()).toMatchObject({ bypass: false, items: { length: 6, 0: { kind: 'noir' }, 1: { kind: 'sepia' } } });
  validateMasterEffects(now());

  await button(/Master Grade/).click();
  await expect.element(page.getByRole('dialog')).toHaveAccessibleName('Master grading');
});

test('the first edit makes an older project’s grade a layer; a file that fails leaves the LUT', async () => {
  // The grade sits in `colorGrade`, outside the layers. Adding a layer must move it to the front
  // of `colorLayers` and clear the old field, or it would be held twice.
  const { now } = await masterPanel({ ...defaultMasterEffects, colorGrade: defaultColorGrade() });
  await button(/Master LUTs/).click();
  await button('+ LUT layer').click();
  expect(now()?.colorGrade).toBeUndefined();
  expect(now()?.colorLayers?.map(({ name }) => name)).toEqual(['Original grade', 'LUT 2']);

  const give = (text: string, name: string) =>
    userEvent.upload(document.querySelector('input[type="file"]') as Element, new File([text], name));
  // A cube of size 2 needs 2 × 2 × 2 = 8 rows of colour.
  await give(`LUT_3D_SIZE 2\n${'0 0 0\n'.repeat(8)}`, 'night.cube');
  await expect.element(page.getByText('night.cube / Enabled / 100%')).toBeVisible();
  // A size of 99 is over the limit of 65. The refusal has to show while the second layer still
  // holds the LUT loaded before.
  await give('LUT_3D_SIZE 99', 'odd.cube');
  await expect.element(page.getByRole('alert')).toHaveTextContent('sizes are 2-65 / previous LUT retained');
  expect(now()?.colorLayers?.[1]).toMatchObject({ lut: { name: 'night.cube' } });
});
