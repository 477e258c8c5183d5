import { readFileSync } from 'node:fs';
import { crowd, LENGTH, tiltEachFifth } from '../crowd.mjs';
import { createAccount, framesPerSecond, openOutput, picturesPerSecond, print } from '../measure.mjs';
import { inPlainBrowser } from '../plain-browser.mjs';

/** @typedef {import('playwright-core').Page} Page */

/** Seconds. Long enough for layers to come and go. */
const PLAYED = 8;

export const measure = () =>
  inPlainBrowser(async (browser, origin) => {
    const page = await browser.newPage();
    const empty = await framesPerSecond(page);
    await createAccount(page, origin);
    await crowds(page, empty);
  });

/** @param {Page} page @param {string} name */
const press = (page, name) => page.getByRole('button', { name, exact: true }).first().click();

/** @param {Page} page @param {string | RegExp} name */
async function chooseFile(page, name) {
  await press(page, 'File');
  await page.getByRole('menuitem', { name }).first().click();
}

/** A project with a new layer of each kind. @param {Page} console */
async function projectOfKinds(console) {
  await console.getByRole('tab', { name: 'Compositor' }).click();
  await press(console, 'Stop');
  for (const kind of ['background', 'countdown', 'lower-third', 'element', 'image', 'animated-title']) {
    await console.getByLabel('Layer kind').selectOption(kind);
    await press(console, 'Add Selected Type');
  }
  // Without a picker it comes as a download.
  await console.evaluate(() => Object.assign(window, { showSaveFilePicker: undefined }) && undefined);
  const saved = console.waitForEvent('download');
  await chooseFile(console, /^Save Project/);
  return JSON.parse(readFileSync(await (await saved).path(), 'utf8'));
}

/** @param {Page} console @param {any} project @param {number} stay @param {(layer: any, index: number) => object} each */
async function openCrowd(console, project, stay, each = () => ({})) {
  const opened = structuredClone(project);
  const { core } = opened.workspace.sections.workspace;
  const compositeLayers = crowd(core.compositeLayers, stay).map((layer, index) => ({
    ...layer,
    ...each(layer, index),
  }));
  // The countdown has made it longer, and nothing moves behind the last layer.
  Object.assign(core, { compositeLayers, selectedCompositeLayerId: 'crowd-39', timelineLength: LENGTH });
  const asked = console.waitForEvent('filechooser');
  await chooseFile(console, 'Open Project…');
  const buffer = Buffer.from(JSON.stringify(opened));
  await (await asked).setFiles({ name: 'crowd.corvellan-project', mimeType: 'application/json', buffer });
  await press(console, 'Continue');
  await console.getByRole('tab', { name: 'Compositor' }).click();
  await console.getByRole('button', { name: 'Layer 39', exact: true }).waitFor();
}

/**
 * The rate while a mouse pulls something round and round, a step before each frame.
 * @param {Page} page @param {import('playwright-core').Locator} held @param {number} rise Pixels.
 */
async function draggingRate(page, held, rise, rateOf = picturesPerSecond) {
  await held.evaluate((element) => element.scrollIntoView({ block: 'nearest' }));
  const box = await held.boundingBox();
  if (!box) throw new Error('Nothing to take hold of');
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 3];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // From inside the page: the browser hands on a real mouse's steps with its frames, but not those of a remote control.
  const hand = await held.evaluateHandle(
    (element, { x, y, rise }) => {
      const hand = { changes: 0, isPulling: true };
      const watch = { attributeFilter: ['style'], characterData: true, subtree: true };
      new MutationObserver(() => Object.assign(hand, { changes: hand.changes + 1 })).observe(element, watch);
      /** @param {number} now */
      const step = (now) => {
        if (!hand.isPulling) return;
        const [clientX, clientY] = [x + 60 * Math.sin(now / 200), y + rise * (Math.cos(now / 200) - 1)];
        element.dispatchEvent(new PointerEvent('pointermove', { bubbles: true, pointerId: 1, clientX, clientY }));
        requestAnimationFrame(step);
      };
      requestAnimationFrame(step);
      return hand;
    },
    { x, y, rise },
  );
  const rate = await rateOf(page);
  const { changes } = await hand.evaluate((hand) => Object.assign(hand, { isPulling: false }));
  await page.keyboard.press('Escape');
  await page.mouse.up();
  if (changes < 10) throw new Error(`${held} doesn't follow the mouse`);
  return rate;
}

/** A crowded composition in the Compositor, and on an output. @param {Page} console @param {number} empty */
async function crowds(console, empty) {
  await console.setViewportSize({ width: 1440, height: 960 });
  const project = await projectOfKinds(console);
  for (const [name, stay, each] of /** @type {const} */ ([
    ['40 layers in turn', 8],
    ['40 layers at once', LENGTH - 4],
    ['40 without effects', 8, () => ({ effect: 'none' })],
    ['40, each fifth tilting', 8, tiltEachFifth],
  ])) {
    /** @param {string} what @param {number} rate */
    const tell = (what, rate, bar = 'at least 0.95') => print(`${name}, ${what}, of the empty rate`, rate / empty, bar);
    await openCrowd(console, project, stay, each);
    await console.getByLabel('Composition time').fill('12');
    await console.waitForTimeout(2000);
    const layer = console.getByRole('button', { name: 'Layer 39', exact: true });
    const clip = console.getByRole('button', { name: 'Layer 38 clip' });
    tell('moving one', await draggingRate(console, layer, 30));
    // The picture stays as it is.
    tell('moving a clip', await draggingRate(console, clip, 0, framesPerSecond));
    tell('scrubbing', await draggingRate(console, console.getByRole('slider', { name: 'Timeline playhead' }), 0));
    await press(console, 'Play');
    tell('playing', await picturesPerSecond(console, PLAYED));
    tell('moving in play', await draggingRate(console, layer, 30));
    await press(console, 'Pause');

    const output = await openOutput(console);
    await output.setViewportSize({ width: 1920, height: 1080 });
    await press(console, 'Send');
    await press(console, 'TAKE');
    await output.waitForTimeout(8000);
    const rates = await Promise.all([picturesPerSecond(output, PLAYED), framesPerSecond(console, PLAYED)]);
    tell('on an output', rates[0], '');
    tell('in Live meanwhile', rates[1], '');
    await output.close();
  }
}
