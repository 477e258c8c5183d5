/*
 * Measures how fluently Program is drawn and how quickly an output gets it. Frame rates come
 * first, on pages of their own that need no account. Then a page with a new account serves as the
 * console, from which outputs are opened to time their first picture, weigh their scripts and
 * styles, and follow a TAKE. Counters and observers are placed in a page before what they watch
 * can happen, and are read back afterwards.
 */
import { gzipSync } from 'node:zlib';
import { createAccount, framesPerSecond, openOutput, print, SECONDS } from '../measure.mjs';
import { inPlainBrowser } from '../plain-browser.mjs';

/** @typedef {import('playwright-core').Page} Page */
/** @typedef {import('playwright-core').BrowserContext} Browser */

export const measure = () =>
  inPlainBrowser(async (browser, origin) => {
    await rates(browser, origin);
    const page = await browser.newPage();
    await createAccount(page, origin);
    await firstPicture(page);
    await takeToOutput(page);
  });

/** Frame rates of full pictures, each beside that of an empty page just before. @param {Browser} browser @param {string} origin */
async function rates(browser, origin) {
  /** @param {string} path */
  const rateOf = async (path) => {
    // A fresh page for each show, with the empty rate taken on it just before. Other work on the
    // computer then weighs on both figures alike, and their ratio stays comparable.
    const page = await browser.newPage();
    const empty = await framesPerSecond(page);
    await page.goto(`${origin}looks?${path}`);
    await page.locator('canvas').first().waitFor();
    await page.waitForTimeout(4000);
    const rate = await framesPerSecond(page);
    await page.close();
    return { empty, rate };
  };
  const song = await rateOf('show=Song over a moving background');
  print('Song over a moving background, of the empty rate', song.rate / song.empty, 'at least 0.75');
  const starter = await rateOf('show=Starter composition');
  print('Starter composition, of the empty rate', starter.rate / starter.empty, 'at least 0.60');
  const glass = await rateOf('show=Glass over a moving background');
  print('Glass over a moving background, of the empty rate', glass.rate / glass.empty, '');
  // The two are awaited one after the other, so the page with one background is closed before that
  // with twelve opens.
  const [one, twelve] = [await patternRate(browser, origin, 1), await patternRate(browser, origin, 12)];
  print('12 moving backgrounds, of the rate of one', twelve / one, 'at least 0.80');
}

/** How often each of some moving backgrounds shows a new frame. @param {Browser} browser @param {string} origin @param {number} views */
async function patternRate(browser, origin, views) {
  const page = await browser.newPage();
  // Has to be in place before the page loads. Drawing still goes through the browser's own
  // `drawImage`; only calls whose source is an ImageBitmap raise the count.
  await page.addInitScript(() => {
    const { drawImage } = CanvasRenderingContext2D.prototype;
    Object.assign(window, { patternFrames: 0 });
    /** @this {CanvasRenderingContext2D} @param {any[]} given */
    CanvasRenderingContext2D.prototype.drawImage = function (...given) {
      if (given[0] instanceof ImageBitmap)
        Object.assign(window, { patternFrames: Reflect.get(window, 'patternFrames') + 1 });
      return Reflect.apply(drawImage, this, given);
    };
  });
  await page.goto(`${origin}looks?patterns=${views}`);
  await page.locator('canvas').first().waitFor();
  await page.waitForTimeout(4000);
  const count = () => page.evaluate(() => Number(Reflect.get(window, 'patternFrames')));
  const before = await count();
  await page.waitForTimeout(SECONDS * 1000);
  const drawn = (await count()) - before;
  await page.close();
  // An average for one background: 12 of them with 1800 draws in 5 seconds would give 30 a second.
  return drawn / views / SECONDS;
}

/** How soon an output shows Program. Until the console has sent it, the output is black. @param {Page} console */
async function firstPicture(console) {
  // The listener below hears the whole browser context, the console included. Waiting for the TAKE
  // button lets the console come up first.
  await console.getByRole('button', { name: 'TAKE', exact: true }).waitFor();
  /** @type {Promise<number>[]} */
  const sizes = [];
  console.context().on('response', (response) => {
    // Tested on the path alone, so a query behind the file name doesn't matter.
    if (!/\.(js|css)$/.test(new URL(response.url()).pathname)) return;
    // The size comes from compressing the body here, so it doesn't depend on how the server sent
    // it. Reading takes time, so the promises are gathered and awaited together further down.
    sizes.push(response.body().then((body) => gzipSync(body).length));
  });
  // Applies to pages opened from now on, so to the output and not to the console already loaded.
  // It marks the moment the first paragraph appears in `main`, then stops watching.
  await console.context().addInitScript(() => {
    new MutationObserver((_, observer) => {
      if (!document.querySelector('main p')) return;
      performance.mark('words');
      observer.disconnect();
    }).observe(document, { subtree: true, childList: true });
  });
  const output = await openOutput(console);
  await output.locator('main p').first().waitFor({ state: 'attached' });
  // A mark's time counts from the start of its own page's loading, so no clock of another page is
  // needed.
  const words = await output.evaluate(() => performance.getEntriesByName('words')[0]?.startTime);
  print('First picture of an output, seconds', Number(words) / 1000, 'at most 1');
  const size = (await Promise.all(sizes)).reduce((sum, part) => sum + part, 0);
  print('Bundle of an output, kB compressed', size / 1000, 'at most 300');
  await output.close();
}

/** How soon an output follows a TAKE. @param {Page} console */
async function takeToOutput(console) {
  const output = await openOutput(console);
  await output.locator('main p').first().waitFor({ state: 'attached' });
  // Not awaited yet: the old words must be noted and the watch running before TAKE is pressed.
  // Each frame adds its time, up to and including the one that sees new words, and the promise
  // stays open until then.
  const followed = output.evaluate(
    () =>
      new Promise((resolve) => {
        /** @type {number[]} */
        const frames = [];
        const before = document.querySelector('main')?.textContent;
        const watch = () => {
          frames.push(Date.now());
          if (document.querySelector('main')?.textContent === before) requestAnimationFrame(watch);
          else resolve(frames);
        };
        requestAnimationFrame(watch);
      }),
  );
  const take = console.getByRole('button', { name: 'TAKE', exact: true });
  const pressed = await take.evaluate((/** @type {HTMLElement} */ button) => {
    button.click();
    return Date.now();
  });
  const frames = /** @type {number[]} */ (await followed);
  // Frames before the press drop out. With frames at 1000, 1016, 1033 and 1050 and a press at
  // 1020, the answer is 2.
  print('TAKE to changed words in an output, its frames', frames.filter((at) => at > pressed).length, 'at most 6');
  await output.close();
}
