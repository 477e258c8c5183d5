/** @typedef {import('playwright-core').Page} Page */

export const SECONDS = 3;

/** @param {string} name @param {number} value @param {string} bar */
export const print = (name, value, bar) => console.log(`${name.padEnd(56)} ${value.toFixed(2).padStart(8)}   ${bar}`);

/** @param {Page} page @returns {Promise<number>} */
export const framesPerSecond = (page, seconds = SECONDS) =>
  page.evaluate(
    (seconds) =>
      new Promise((resolve) => {
        let [frames, began] = [0, 0];
        /** @param {number} now */
        const count = (now) => {
          began ||= now;
          if (now - began >= seconds * 1000) resolve((1000 * frames) / (now - began));
          else requestAnimationFrame(count);
          frames += 1;
        };
        requestAnimationFrame(count);
      }),
    seconds,
  );

/**
 * The frames in which a crowded stage shows another picture. Workers paint it: the page's own rate wouldn't tell.
 * @param {Page} page @returns {Promise<number>}
 */
export const picturesPerSecond = (page, seconds = SECONDS) =>
  page.evaluate(async (seconds) => {
    const { prototype } = CanvasRenderingContext2D;
    const { reset } = prototype;
    const frames = new Set();
    prototype.reset = function () {
      frames.add(document.timeline.currentTime);
      reset.call(this);
    };
    const began = performance.now();
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    prototype.reset = reset;
    return (1000 * frames.size) / (performance.now() - began);
  }, seconds);

/** Leaves the page signed in. @param {Page} page @param {string} origin */
export async function createAccount(page, origin) {
  await page.goto(origin);
  await page
    .getByRole('button', { name: /create an account/i })
    .first()
    .click();
  await page.getByLabel('Name', { exact: true }).fill('Bench');
  await page.getByLabel('E-mail').fill('bench@church.test');
  await page.getByLabel(/create password/i).fill('Hymn#2026');
  await page.getByLabel(/confirm password/i).fill('Hymn#2026');
  await page.getByRole('button', { name: 'Create Account' }).last().click();
}

/** A window of its own: a tab in the background gets no frames. @param {Page} console */
export async function openOutput(console) {
  const opened = console.context().waitForEvent('page');
  await console.evaluate(() => {
    window.open('/?output=program', 'output', 'width=960,height=540');
  });
  return opened;
}
