import { EventEmitter, once } from 'node:events';
import { readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:https';
import { type AddressInfo, createServer as createSilentServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { prepareCertificate } from '../keeper/certificate.ts';
import { ChromiumWindow } from './chromium-window.ts';
import { HeadlessBrowser } from './offscreen/headless-browser.ts';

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
  const expression = `void setTimeout(() => { fetch('${address}'); ${hang(address)} })`;
  await session.send('Runtime.evaluate', { expression });
  await isHanging;
  window.endPage();
  await expect.poll(() => window.isPageGone).toBe(true);
});

test('a page counts as loaded when it is, though the one before ended its own loading meanwhile', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pages-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const { session, window } = await openWindow();
  const pages = new EventEmitter();
  const [isNextWanted, isFirstLoaded] = ['/next', '/first-loaded'].map((url) => once(pages, url));
  await prepareCertificate(folder, ['localhost']);
  const read = (name: string) => readFileSync(join(folder, `${name}.pem`));
  const server = createServer({ key: read('key'), cert: read('cert') }, async ({ url = '' }, response) => {
    pages.emit(url);
    if (url === '/first-picture') await isNextWanted;
    if (url === '/next') await isFirstLoaded;
    if (url === '/next-picture') await wait(PICTURE_MS);
    response.setHeader('Content-Type', 'text/html');
    response.end(`<script>onload = () => fetch('${url}-loaded')</script><img src="${url}-picture">`);
  });
  onTestFinished(() => void server.close());
  await once(server.listen(0, 'localhost'), 'listening');
  const site = `https://localhost:${(server.address() as AddressInfo).port}`;
  await session.send('Security.setIgnoreCertificateErrors', { ignore: true });

  await session.send('Page.navigate', { url: `${site}/first` });
  await window.load(`${site}/next`);
  expect(await window.evaluate('location.pathname + document.readyState')).toBe('/nextcomplete');
});

test('a page that stands still while the browser asks whether to leave it is no page that hangs', async () => {
  const { session, window } = await openWindow();
  const expression = `addEventListener('beforeunload', (event) => event.preventDefault());
    void setTimeout(() => location.reload())`;
  await session.send('Runtime.evaluate', { expression, userGesture: true });
  await expect.poll(() => window.isAsking).toBe(true);
  session.post('Page.handleJavaScriptDialog', { accept: false });
  await expect.poll(() => window.isAsking).toBe(false);
});
