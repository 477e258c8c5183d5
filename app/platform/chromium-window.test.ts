/*
 * Tries `ChromiumWindow` on pages that hang, overtake each other, break off, ask before they are
 * left, or throw. `openWindow` gives a test its page and session, and `openSite` adds a local
 * server whose answers the test can delay or cut off. Requests that arrive at a server mark how
 * far a page has come, and polling waits for state that changes later. What was opened is cleaned
 * up when the test finishes.
 */
import { EventEmitter, once } from 'node:events';
import { readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import { type AddressInfo, createServer as createSilentServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { prepareCertificate } from '../keeper/certificate.ts';
import { ChromiumWindow } from './chromium-window.ts';
import { HeadlessBrowser } from './offscreen/headless-browser.ts';
import type { Session } from './protocol.ts';

/** Long enough for whoever doesn't wait for it to go on. */
const PICTURE_MS = 500;

async function openWindow() {
  const browser = new HeadlessBrowser();
  const { targetId, session } = await browser.openPage();
  onTestFinished(() => browser.close());
  const info = { targetId, url: 'about:blank', type: 'page', title: '', attached: true, canAccessOpener: false };
  const surroundings = { browser: browser.session, memory: { secret: '' }, remember() {}, accelerate() {} };
  return { session, window: new ChromiumWindow(session, info, surroundings) };
}

// Both block the page's own thread: one with an endless loop, the other with a synchronous request
// to a server that accepts connections and stays silent.
test.each([
  ['is lost in a script', () => 'for (;;);'],
  [
    'waits for ever',
    (silent: string) => `const asked = new XMLHttpRequest(); asked.open('GET', '${silent}', false); asked.send();`,
  ],
])('a page that %s can be ended', async (_, hang) => {
  const silent = createSilentServer();
  onTestFinished(() => void silent.close());
  await once(silent.listen(0, '127.0.0.1'), 'listening');
  const address = `https://127.0.0.1:${(silent.address() as AddressInfo).port}`;
  const { session, window } = await openWindow();
  await session.send('Inspector.enable');
  // Its last call, before it hangs.
  const isHanging = once(silent, 'connection');
  // The timer lets `Runtime.evaluate` answer before the page blocks. The fetch stands before the
  // hang, so its connection shows that the script has got there.
  const expression = `void setTimeout(() => { fetch('${address}'); ${hang(address)} })`;
  await session.send('Runtime.evaluate', { expression });
  await isHanging;
  window.endPage();
  await expect.poll(() => window.isPageGone).toBe(true);
});

/** Pages of a site that the window's browser trusts. */
async function openSite(session: Session, answer: (url: string, response: ServerResponse) => unknown): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'pages-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await prepareCertificate(folder, ['localhost']);
  const read = (name: string) => readFileSync(join(folder, `${name}.pem`));
  // With encryption, because the window aborts documents that its main frame requests over plain
  // `http`.
  const server = createServer({ key: read('key'), cert: read('cert') }, ({ url = '' }, response) => {
    void answer(url, response);
  });
  onTestFinished(() => void server.close());
  await once(server.listen(0, 'localhost'), 'listening');
  await session.send('Security.setIgnoreCertificateErrors', { ignore: true });
  return `https://localhost:${(server.address() as AddressInfo).port}`;
}

test('a page counts as loaded when it is, though the one before ended its own loading meanwhile', async () => {
  const { session, window } = await openWindow();
  const pages = new EventEmitter();
  // Listened for before any page is loaded, since `once` misses what was emitted earlier. The
  // first page's picture waits for the request for `/next`, and `/next` waits until the first page
  // has loaded: so that load ends while the window is already loading the other.
  const [isNextWanted, isFirstLoaded] = ['/next', '/first-loaded'].map((url) => once(pages, url));
  const site = await openSite(session, async (url, response) => {
    pages.emit(url);
    if (url === '/first-picture') await isNextWanted;
    if (url === '/next') await isFirstLoaded;
    if (url === '/next-picture') await wait(PICTURE_MS);
    response.setHeader('Content-Type', 'text/html');
    response.end(`<script>onload = () => fetch('${url}-loaded')</script><img src="${url}-picture">`);
  });

  await session.send('Page.navigate', { url: `${site}/first` });
  await window.load(`${site}/next`);
  // The picture of `/next` takes another 500 ms. Had `load` taken the first page's end for this
  // one's, the state would not be `complete` yet.
  expect(await window.evaluate('location.pathname + document.readyState')).toBe('/nextcomplete');
});

test.each([
  ['document', '/'],
  ['script', '/script'],
  ['style sheet', '/style'],
])('a page whose %s breaks off on its way is loaded again', async (_, lost) => {
  const { session, window } = await openWindow();
  // A page script makes the window treat the page as its own, and it loads only such pages again
  // by itself.
  window.prepare({ pageScript: () => '', isStanding: true });
  const parts: Readonly<Record<string, readonly [string, string]>> = {
    '/': ['text/html', '<link rel="stylesheet" href="/style"><body><script type="module" src="/script"></script>'],
    '/script': ['text/javascript', 'document.body.append("Here");'],
    '/style': ['text/css', 'body { color: rgb(1, 2, 3) }'],
  };
  let losses = 0;
  const site = await openSite(session, (url, response) => {
    const [type, content] = parts[url] ?? ['text/plain', ''];
    // The length announces the whole content, so a connection that ends after 9 characters is a
    // broken answer and not a short one.
    response.writeHead(200, { 'Content-Type': type, 'Content-Length': content.length });
    // The first two requests for the lost part break off and the third gets all of it, so a single
    // repetition wouldn't do.
    if (url !== lost || losses === 2) return response.end(content);
    losses += 1;
    // The browser has begun with it by then.
    response.write(content.slice(0, 9), () => setTimeout(() => response.destroy(), 100));
  });
  const page = 'document.body.innerText + getComputedStyle(document.body).color';

  await window.load(site);
  expect(await window.evaluate(page)).toBe('Herergb(1, 2, 3)');
  losses = 0;
  // This time the page reloads itself and no call of `load` is waiting, so the window has to
  // notice the loss on its own.
  await window.evaluate('void setTimeout(() => location.reload())');
  await expect.poll(() => losses).toBe(2);
  // While the page is being replaced `evaluate` can fail. Its error becomes a text that doesn't
  // match, and the poll goes on.
  await expect.poll(() => window.evaluate(page).catch(String)).toBe('Herergb(1, 2, 3)');
});

test('a page that stands still while the browser asks whether to leave it is no page that hangs', async () => {
  const { session, window } = await openWindow();
  const expression = `addEventListener('beforeunload', (event) => event.preventDefault());
    void setTimeout(() => location.reload())`;
  // The gesture is needed: the browser doesn't ask on behalf of a page that nobody has touched. As
  // the page itself wants to leave, the window gives no answer, and the question stands until the
  // test declines.
  await session.send('Runtime.evaluate', { expression, userGesture: true });
  await expect.poll(() => window.isAsking).toBe(true);
  session.post('Page.handleJavaScriptDialog', { accept: false });
  await expect.poll(() => window.isAsking).toBe(false);
});

test('a page fails with its own sentence, whatever kind of refusal it was', async () => {
  const { window } = await openWindow();
  const refusal = `class Refusal extends Error { name = 'Refusal' }`;
  const thrown = ['new Error', 'new Refusal', 'new (class RelayRefusal extends Refusal {})'];
  // All three run in the same page. The block keeps `Refusal` from being declared there twice, and
  // its last value is the promise that `evaluate` waits for.
  const told = thrown.map((one) =>
    window.evaluate(`{ ${refusal}; Promise.reject(${one}('Open a signed-in workspace first')); }`).catch(String),
  );
  // This `Error: ` comes from `String` on the error that `evaluate` throws; the prefix from the
  // page has been cut off before.
  expect(await Promise.all(told)).toEqual(thrown.map(() => 'Error: Open a signed-in workspace first'));
});
