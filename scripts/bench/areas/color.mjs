/*
 * Measures three costs of colour work in a real browser: how far a keyed and graded camera lowers
 * the frame rate, how long a worker takes for a person mask, and how soon an output shows a take
 * under a LUT and Black & white. The camera's rates come first, on a page of their own that needs
 * no account. The masks and the take then share one page in which an account was created. Scripts
 * inside the pages do the counting and timing, and their results are read back here.
 */
import { execFileSync } from 'node:child_process';
import { createAccount, framesPerSecond, print, SECONDS } from '../measure.mjs';
import { inPlainBrowser } from '../plain-browser.mjs';

/** @typedef {import('playwright-core').Page} Page */
/** @typedef {import('playwright-core').BrowserContext} Browser */

export const measure = () =>
  inPlainBrowser(async (browser, origin) => {
    await rates(browser, origin);
    const page = await browser.newPage();
    await createAccount(page, origin);
    await masks(page);
    await takeToOutput(page);
  });

/** Counts what comes back from the workers that treat pictures. */
function countTreated() {
  // Runs in the page ahead of its own scripts, so it can't use anything from this module. The
  // count lives on the window, where later evaluations find it.
  Object.assign(window, { treated: 0 });
  window.Worker = class extends Worker {
    constructor(/** @type {ConstructorParameters<typeof Worker>} */ ...given) {
      super(...given);
      // Workers for other jobs stay as they are; only a script address with this word in it gets
      // the counting listener.
      if (!String(given[0]).includes('treatment')) return;
      this.addEventListener('message', () => Reflect.set(window, 'treated', Reflect.get(window, 'treated') + 1));
    }
  };
}

/** @param {Browser} browser @param {string} origin */
async function rates(browser, origin) {
  // Two seconds of a moving 720p test pattern as WebM. With `-` as its target ffmpeg writes to
  // standard output, and the bytes come back as a buffer.
  const film = execFileSync(
    'ffmpeg',
    '-v error -f lavfi -i testsrc2=s=1280x720:d=2 -c:v libvpx -deadline realtime -f webm -'.split(' '),
  );
  const page = await browser.newPage();
  await page.setViewportSize({ width: 1280, height: 720 });
  // Taken while the page is still blank but already has its final size, so that the later division
  // compares equal areas. 45 frames against 60 give 0.75.
  const empty = await framesPerSecond(page);
  await page.addInitScript(countTreated);
  await page.goto(`${origin}looks?show=Keyed camera`);
  // In place of the scene's small film, which stands still.
  await page.locator('video').evaluate(
    (/** @type {HTMLVideoElement} */ video, src) => {
      // The clip is shorter than the wait and the measurement that follow, so without the loop it
      // would stop before the counting.
      return Object.assign(video, { src, loop: true }).play();
    },
    `data:video/webm;base64,${film.toString('base64')}`,
  );
  await page.waitForTimeout(3000);
  const treated = () => page.evaluate(() => Number(Reflect.get(window, 'treated')));
  const before = await treated();
  print('A keyed, graded 720p camera, of the empty rate', (await framesPerSecond(page)) / empty, 'at least 0.70');
  // The count spans the `framesPerSecond` call above, so dividing by SECONDS holds only while that
  // call measures for the same time.
  print('  its pictures a second', ((await treated()) - before) / SECONDS, '');
  await page.close();
}

/** @param {Page} page */
async function masks(page) {
  const times = await page.evaluate(async () => {
    const worker = new Worker('/vision/person-worker.js');
    const ask = (/** @type {object} */ order) =>
      new Promise((resolve) => {
        // The handler is replaced with each order and answers carry no number here, so an order
        // may go out only after the one before it was answered.
        worker.onmessage = ({ data }) => resolve(data.milliseconds);
        worker.postMessage(order);
      });
    await ask({ type: 'init' });
    const frame = await createImageBitmap(new ImageData(256, 144));
    const all = [];
    // The bitmap is posted without a transfer list, which copies it, so one frame can serve all 20
    // orders.
    while (all.length < 20) all.push(Number(await ask({ type: 'frame', frame })));
    worker.terminate();
    return all.sort((a, b) => a - b);
  });
  // Of 20 sorted times, place 10 is the upper of the two in the middle.
  print('A mask, the median of 20, ms', times[10] ?? Number.NaN, 'at most 60');
}

/** @param {Page} console */
async function takeToOutput(console) {
  const press = (/** @type {string | RegExp} */ name) => console.getByRole('button', { name }).first().click();
  await console.getByLabel('Speed', { exact: true }).fill('0');
  await press('Master FX');
  await press('Black & white');
  await press('Master LUTs');
  await press('+ LUT layer');
  await console.getByLabel('Built-in and downloaded LUT', { exact: true }).selectOption({ label: 'Sepia print' });
  await console.getByText('Sepia print applied').waitFor();
  // Listening starts before the window opens, or the event could pass unheard.
  const opened = console.context().waitForEvent('page');
  await console.evaluate(() => void window.open('/?output=program', 'output', 'width=1920,height=1080'));
  const output = await opened;
  await output.locator('main p').first().waitFor({ state: 'attached' });
  await output.waitForTimeout(2000);
  // Polling starts before TAKE is pressed. Grey has equal red and blue, while sepia has more red:
  // 120 against 100 passes, 102 against 100 doesn't. Without a canvas both are 0 and the wait goes
  // on. The time returned is both the sign of success and the moment of arrival.
  const arrived = output.waitForFunction(() => {
    const cover = /** @type {HTMLCanvasElement | null} */ (document.querySelector('canvas[data-covers]'));
    const [red = 0, , blue = 0] = cover?.getContext('2d')?.getImageData(cover.width / 2, 40, 1, 1).data ?? [];
    return red > blue + 4 && Date.now();
  });
  const pressed = await console
    .getByRole('button', { name: 'TAKE', exact: true })
    .evaluate((/** @type {HTMLElement} */ take) => {
      // Clicked from inside the page, so finding the button and the remote control's messages
      // don't count as delay.
      take.click();
      return Date.now();
    });
  const seconds = (Number(await (await arrived).jsonValue()) - pressed) / 1000;
  print('TAKE to a slide under a LUT and Black & white, seconds', seconds, 'at most 1.5');
}
