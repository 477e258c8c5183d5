// `npm run bench`: builds, and prints how fast Program is drawn. Blocks nothing: rates depend on what else runs.
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { gzipSync } from 'node:zlib';
import { chromium } from 'playwright-core';
import { preview } from 'vite';
import { findChromium } from './find-chromium.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const SECONDS = 3;

spawnSync(process.execPath, ['scripts/build.mjs'], { cwd: root, stdio: 'inherit' });
const server = await preview({
  configFile: false,
  logLevel: 'warn',
  root: `${root}app/ui`,
  build: { outDir: `${root}build/ui` },
  preview: { host: '127.0.0.1', port: Number(process.env.PORT ?? 0) },
});
const origin = server.resolvedUrls?.local[0] ?? '';
const browser = await chromium.launch({
  executablePath: findChromium(),
  // Without a graphics processor: whoever has one is faster.
  args: ['--no-sandbox', '--disable-gpu', '--enable-unsafe-swiftshader'],
});
const context = await browser.newContext({ viewport: { width: 1920, height: 1080 } });

/** @param {import('playwright-core').Page} page */
const framesPerSecond = (page) =>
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
    SECONDS,
  );

/** The rate of a page, and of an empty one just before. @param {string} path */
async function rateOf(path) {
  const page = await context.newPage();
  await page.goto('about:blank');
  const empty = Number(await framesPerSecond(page));
  await page.goto(origin + path);
  await page.waitForTimeout(2000);
  const rate = Number(await framesPerSecond(page));
  await page.close();
  return { empty, rate };
}

/** @param {string} name @param {number} value @param {string} bar */
const print = (name, value, bar) => console.log(`${name.padEnd(52)} ${value.toFixed(2).padStart(8)}   ${bar}`);

const scene = (/** @type {string} */ name) => `looks.html?show=${encodeURIComponent(name)}`;
for (const [name, path, bar] of /** @type {const} */ ([
  ['Song over a moving background, of the empty rate', scene('Song over a moving background'), 'at least 0.75'],
  ['Starter composition, of the empty rate', scene('Starter composition'), 'at least 0.60'],
])) {
  const { empty, rate } = await rateOf(path);
  print(name, rate / empty, bar);
}
const one = await rateOf('looks.html?patterns=1');
const twelve = await rateOf('looks.html?patterns=12');
print('12 moving backgrounds, of the rate of one', twelve.rate / one.rate, 'at least 0.80');

{
  const page = await context.newPage();
  /** @type {Promise<number>[]} */
  const sizes = [];
  page.on('response', (response) => {
    if (/\.(js|css)$/.test(new URL(response.url()).pathname)) {
      sizes.push(response.body().then((body) => gzipSync(body).length));
    }
  });
  const began = Date.now();
  await page.goto(`${origin}?output=program`);
  await page.locator('main p').first().waitFor({ state: 'attached' });
  print('First picture of an output, seconds', (Date.now() - began) / 1000, 'at most 1');
  const size = (await Promise.all(sizes)).reduce((sum, part) => sum + part, 0);
  print('Bundle of an output, kB compressed', size / 1000, 'at most 300');
}

await browser.close();
await server.close();
