import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findChromium } from '../../scripts/find-chromium.mjs';
import { pastProxies } from './past-proxies.ts';

const CONSOLE = 'console.example';

/** Gives its address on this computer. */
async function open(answer: RequestListener): Promise<string> {
  const server = createServer(answer).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return `127.0.0.1:${(server.address() as AddressInfo).port}`;
}

const lines = (...text: readonly string[]) => text.join('\n');
const gnome = (...text: readonly string[]) => ({
  env: { XDG_CURRENT_DESKTOP: 'ubuntu:GNOME' },
  file: 'glib-2.0/settings/keyfile',
  text: lines('[system/proxy]', ...text),
});
const kde = (...text: readonly string[]) => ({
  env: { XDG_CURRENT_DESKTOP: 'KDE', KDE_SESSION_VERSION: '5' },
  file: 'kioslaverc',
  text: lines('[Proxy Settings]', ...text),
});

test.each([
  ['the environment', (proxy: string) => ({ env: { http_proxy: `http://${proxy}`, no_proxy: 'printer.example' } })],
  [
    'GNOME',
    (proxy: string) => {
      const [host, port] = proxy.split(':');
      return gnome(`mode='manual'`, '[system/proxy/http]', `host='${host}'`, `port=${port}`);
    },
  ],
  ['GNOME, by a script', (_: string, script: string) => gnome(`mode='auto'`, `autoconfig-url='http://${script}/'`)],
  ['KDE', (proxy: string) => kde('ProxyType=1', `httpProxy=http://${proxy.replace(':', ' ')}`)],
  ['KDE, by a script', (_: string, script: string) => kde('ProxyType=2', `Proxy Config Script=http://${script}/`)],
])('past the proxy of %s the browser reaches the console, and the internet through it', async (_, settingsFor) => {
  const folder = mkdtempSync(join(tmpdir(), 'proxies-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  const here = await open((_request, reply) => {
    reply.setHeader('content-type', 'text/html');
    reply.end('<title>console</title><img src="http://internet.example/">');
  });
  const asked: string[] = [];
  const proxy = await open(({ url = '' }, reply) => {
    asked.push(url);
    reply.writeHead(502).end();
  });
  const script = await open((_request, reply) =>
    reply.end(`function FindProxyForURL(url, host) { return "PROXY ${proxy}"; }`),
  );

  const {
    env,
    file = 'none',
    text = '',
  }: { env: NodeJS.ProcessEnv; file?: string; text?: string } = settingsFor(proxy, script);
  mkdirSync(join(folder, 'glib-2.0/settings'), { recursive: true });
  writeFileSync(join(folder, file), text);
  const own = { XDG_CONFIG_HOME: folder, GSETTINGS_BACKEND: 'keyfile', XDG_CURRENT_DESKTOP: '', ...env };
  const computer = { ...process.env, ...own };
  const found = await pastProxies(CONSOLE, computer);
  const browser = spawn(
    findChromium() ?? '',
    [
      ...['--headless', '--disable-gpu', '--no-sandbox', '--no-first-run', '--disable-background-networking'],
      ...[`--user-data-dir=${folder}/profile`, `--host-resolver-rules=MAP ${CONSOLE}:80 ${here}`, ...found.switches],
      ...['--dump-dom', '--timeout=20000', `http://${CONSOLE}/`],
    ],
    { env: { ...computer, ...found.env }, stdio: ['ignore', 'pipe', 'ignore'] },
  );
  let page = '';
  browser.stdout.on('data', (part) => {
    page += part;
  });
  await once(browser, 'close');
  expect(page).toContain('<title>console</title>');
  expect(asked).toContain('http://internet.example/');
  expect(asked.join()).not.toContain(CONSOLE);
});
