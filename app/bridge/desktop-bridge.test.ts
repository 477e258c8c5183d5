/*
 * Tries the page's script in a real Chromium against a real origin server and BridgeServer, with
 * small handlers in place of the host's devices. The setup builds the script with Vite, opens a
 * console and an output on a memory platform, and starts the server and then the browser. Each
 * test loads a window's address in a new page, runs source text there and looks at what comes back
 * or at what the handlers and the folder received. All tests share the windows, the folder and the
 * server, and one of them closes that server and opens it again.
 */
import { mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { generate } from 'selfsigned';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../../scripts/find-chromium.mjs';
import { RecordingFolder } from '../files/recording-folder.ts';
import { handleAppRequest } from '../origin/app-request.ts';
import { ORIGIN } from '../origin/asset-router.ts';
import { type OriginServer, openOriginServer } from '../origin/origin-server.ts';
import { createMemoryPlatform, type MemoryWindow } from '../platform/memory.ts';
import { PROJECT_COMMAND } from '../shared/bridge.ts';
import type { CapturePortMessage } from '../shared/native-capture.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import { audioPortRequests } from '../sound/capture/capture-requests.ts';
import { ConsolePage } from '../windows/console-page.ts';
import { pageScripts } from '../windows/page-scripts.ts';
import { KnownWindows, secureWindows } from '../windows/window-rules.ts';
import { BridgeServer } from './bridge-server.ts';

/**
 * 3 MiB of nines, so the sum over a picture that arrived whole is 9 * 3,145,728 = 28,311,552.
 */
const frame = new Uint8Array(3 * 2 ** 20).fill(9);
const { host } = new URL(ORIGIN);

let folder: string;
let browser: Browser;
let server: OriginServer;
/**
 * Kept as a function so that a test can start the server anew.
 */
let openServer: () => Promise<OriginServer>;
let bridge: BridgeServer;
let main: MemoryWindow;
let output: MemoryWindow;
let blocks = 0;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'bridge-'));
  await writeFile(join(folder, 'index.html'), '<!doctype html><title>Console</title>');
  const entry = fileURLToPath(new URL('desktop-bridge.ts', import.meta.url));
  // One self-contained script without imports, since it is injected into the page as plain text
  // and not loaded as a module.
  const lib = { entry, name: 'bridge', formats: ['iife' as const] };
  const built = (await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib },
  })) as Rolldown.RolldownOutput[];
  const scripts = pageScripts(built[0]?.output[0].code ?? '', 'stun:127.0.0.1:3478');

  const platform = createMemoryPlatform();
  const known = new KnownWindows(platform);
  secureWindows(platform, known, scripts);
  platform.onChildCreated((child, request) => known.add(child, request));
  main = await platform.openMainWindow({ width: 800, height: 600, title: 'Console', pageScript: scripts.console });
  await main.load(`${ORIGIN}/`);
  output = platform.opens(main, `${ORIGIN}/?output=program`) as MemoryWindow;
  // Both the default and the chosen folder are the temporary one, so choosing needs no operator.
  const recordings = new RecordingFolder({
    holds: 'recording',
    file: join(folder, 'chosen.json'),
    downloads: async () => folder,
    dialogs: { choose: async () => folder },
  });
  bridge = new BridgeServer({
    platform,
    known,
    handlers: {
      status: () => ({ encoder: 'Ready' }),
      recordingFolder: recordings.request,
      outputs: () => Promise.reject(new Refusal('Invalid output action')),
      audioPort: audioPortRequests({
        // A token that starts with 0 is refused. With any other, each message goes back as it
        // came, and then the input is reported as unplugged.
        attachPort(token, port, onError) {
          if (token.startsWith('0')) throw new Refusal('Capture session unavailable');
          port.onMessage((message) => port.post(message as CapturePortMessage));
          port.onMessage(() => onError('Input unplugged'));
        },
      }),
      vst3(request) {
        const { op, chain, pcm } = asRecord(request);
        if (chain !== 'voice') throw new Refusal('Plugin chain unavailable; audio bypassed');
        return op === 'process' ? pcm : true;
      },
      // Answers with the number of samples that arrived joined, and counts only the writes it
      // accepts.
      multitrack(request) {
        const { op, joined } = asRecord(request);
        if (op !== 'write') throw new Refusal('Invalid recorder action');
        blocks += 1;
        return (joined as Float32Array).length;
      },
      webLink: () => ({ status: 'ready', frame }),
    },
  });
  const { private: key, cert } = await generate([{ name: 'commonName', value: host }]);
  const service = () => Promise.reject(new Error('No service'));
  // The first start takes any free port. Later ones take the same port again, because the
  // browser's rule below names it and is fixed at launch.
  openServer = () =>
    openOriginServer({
      port: server?.port ?? 0,
      key,
      cert,
      answer: (request) => handleAppRequest(request, { ui: folder, recordings, service }),
      takeSocket: (...request) => bridge.take(...request),
    });
  server = await openServer();
  // Sends the origin's host name to the local server. The page then really has ORIGIN as its
  // origin, without which the script provides nothing. The certificate is self-signed, hence the
  // second switch.
  browser = await chromium.launch({
    executablePath: findChromium(),
    args: [`--host-resolver-rules=MAP ${host}:443 127.0.0.1:${server.port}`, '--ignore-certificate-errors'],
  });
});
afterAll(async () => {
  // The optional calls let the folder be removed even when the setup failed halfway.
  await browser?.close();
  await server?.close();
  await rm(folder, { recursive: true, force: true });
});

/** The page that the host's window shows, with the script that the host gives it. */
async function show(window: MemoryWindow): Promise<Page> {
  const page = await browser.newPage();
  // Must come before goto, so that the script runs ahead of anything in the page. Pages that show
  // the same window carry the same secret, each over sockets of its own.
  await page.addInitScript(window.pageScript ?? '');
  await page.goto(window.url);
  return page;
}

/**
 * Source text to paste into evaluated strings. It turns a rejection into text such as 'Refusal:
 * Invalid output action', which keeps the error's name.
 */
const failure = `(error) => error.name + ': ' + error.message`;

test('the console asks the host, also after the host was started anew', async () => {
  const page = await show(main);
  expect(await page.evaluate('performance.getEntriesByType("navigation")[0].nextHopProtocol')).toBe('h2');
  expect(await page.evaluate('corvellanDesktop.status()')).toEqual({ encoder: 'Ready' });
  expect(await page.evaluate(`corvellanDesktop.outputs({ op: 'x' }).catch(${failure})`)).toBe(
    'Refusal: Invalid output action',
  );
  await server.close();
  expect(await page.evaluate(`corvellanDesktop.status().catch(${failure})`)).toMatch(/^Refusal: .*starting again/);
  // Assigned to the shared variable, so that later tests and the cleanup use the new server. The
  // page isn't loaded again: its road has to find the host by itself.
  server = await openServer();
  expect(await page.evaluate('corvellanDesktop.status()')).toEqual({ encoder: 'Ready' });
});

test('Ctrl+S reaches a console that has asked nothing yet', async () => {
  const page = await show(main);
  await page.evaluate('void corvellanDesktop.onProjectCommand((command) => (window.heard = command))');
  const heard = () => {
    // A push reaches only sockets that have proved themselves, and the page may still be
    // connecting. So each poll tells it again until it is heard.
    bridge.tell(main, PROJECT_COMMAND, 'save');
    return page.evaluate('window.heard');
  };
  await expect.poll(heard).toBe('save');
});

test('the host asks the console, which nobody else can', async () => {
  const page = await show(main);
  // Lets the host's expressions run in the real page. It holds for this page only.
  main.answer = (expression) => page.evaluate(expression);
  const asked = () => new ConsolePage(main).ask('prepare-update');
  expect(await asked()).toBeUndefined();
  await page.evaluate(`corvellanDesktop.answer('prepare-update', async () => true);
    void (window.end = corvellanDesktop.answer('prepare-update', () => false))`);
  // Two answer to the same name and the later one wins. Once it is taken back, the earlier one
  // answers again with true.
  expect(await asked()).toBe(false);
  await page.evaluate('end()');
  expect(await asked()).toBe(true);
  // An answerer is still registered here, so it is the wrong proof alone that yields nothing.
  expect(await page.evaluate(`corvellanAnswer('guess', 'prepare-update')`)).toBeUndefined();
});

test('a port of the audio thread reaches the host, and the page hears how it fares', async () => {
  const page = await show(main);
  // Hands one end of a channel to the page's script and gathers in heard whatever comes back:
  // samples and the stop on the port, the status as a message to the window. The samples are
  // posted before the port is handed over and wait in its queue.
  const handOver = (token: string) =>
    page.evaluate(`{
      window.heard = [];
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = ({ data }) => heard.push(data.stop ? 'stopped' : [...data.pcm]);
      port1.postMessage({ pcm: new Uint8Array([1, 2]) });
      onmessage = ({ data }) => data.type === 'corvellan-audio-port-status' && heard.push(data.error ?? data.ok);
      postMessage({ type: 'corvellan-audio-port', token: '${token}' }, origin, [port2]);
    }`);
  await handOver('0'.repeat(32));
  // The stop and the error come by different ways, in no fixed order, hence the sorting.
  await expect.poll(() => page.evaluate('heard.sort()')).toEqual(['Capture session unavailable', 'stopped']);
  await handOver('a'.repeat(32));
  await expect.poll(() => page.evaluate('heard')).toEqual(expect.arrayContaining([true, [1, 2], 'Input unplugged']));
});

test('the blocks of a plug-in go to the host and back past the page, until one fails or the chain is closed', async () => {
  const page = await show(main);
  // Resolves with whatever happens first: a block comes back, the chain is closed, or it fails.
  // With end given, the first block runs that code instead of resolving. The replace wraps the
  // body of failure in a call to resolve, whose bracket is closed after it.
  const play = (chain: string, end = '') =>
    page.evaluate(`new Promise((resolve) => {
      const { port1, port2 } = new MessageChannel();
      const ended = corvellanDesktop.vst3({ op: 'connect', chain: '${chain}', port: port2 });
      ended.then(() => resolve('closed'), ${failure.replace('=>', '=> resolve(')}));
      port1.onmessage = ({ data }) => ${end || 'resolve([data.type, data.id, ...data.pcm])'};
      port1.postMessage({ id: 7, pcm: Float32Array.of(0.5, 1) });
    })`);
  // 0.5 and 1 are exact as 32-bit floats, so they compare equal after the round trip. This chain
  // stays connected until the next connect to 'voice' ends it.
  expect(await play('voice')).toEqual(['audio', 7, 0.5, 1]);
  expect(await play('voice', `corvellanDesktop.vst3({ op: 'close', chain: 'voice' })`)).toBe('closed');
  // The error arises in the worker and crosses to the page as reason and code, where it is made a
  // Refusal again.
  expect(await play('other')).toBe('Refusal: Plugin chain unavailable; audio bypassed');
});

test('a take reaches the host while the page’s thread has no moment for it', async () => {
  const page = await show(main);
  const write = `corvellanDesktop.multitrack({ op: 'write', buffers: Array(16).fill(new Float32Array(4096).buffer) })`;
  // 16 buffers of 4096 samples arrive as one array of 65,536.
  expect(await page.evaluate(write)).toBe(16 * 4096);
  expect(await page.evaluate(`corvellanDesktop.multitrack({ op: 'x' }).catch(${failure})`)).toBe(
    'Refusal: Invalid recorder action',
  );
  // The write above has already counted one.
  blocks = 0;
  let isHeldUp = true;
  // Sends eight writes and then keeps the page's thread busy for eight seconds, so nothing that
  // needs this thread can run meanwhile.
  const holdUp = page.evaluate(`{
    for (let block = 0; block < 8; block += 1) void ${write};
    for (const end = Date.now() + 8000; Date.now() < end; );
  }`);
  void holdUp.then(() => {
    isHeldUp = false;
  });
  await expect.poll(() => blocks).toBe(8);
  // The flag turns only when the loop has ended, so all eight blocks arrived while the thread was
  // still held up.
  expect(isHeldUp).toBe(true);
  await holdUp;
});

test('an output reads pictures and has nothing else', async () => {
  const page = await show(output);
  expect(await page.evaluate('[typeof corvellanDesktop, Object.keys(corvellanFrames)]')).toEqual([
    'undefined',
    ['webLink', 'cameraVideo'],
  ]);
  // Summed within the page, so that only a number has to come back from it.
  const sum = 'corvellanFrames.webLink({}).then(({ frame }) => frame.reduce((sum, value) => sum + value, 0))';
  expect(await page.evaluate(sum)).toBe(9 * frame.length);
});

test('a page hears at once that a window is denied, and that its service is out of reach', async () => {
  const page = await show(main);
  // The page's own check gives null here, without waiting for the host to deny the window.
  expect(await page.evaluate(`open('http://example.org/') ?? 'denied'`)).toBe('denied');
  expect(await page.evaluate(`fetch('/api/accounts').catch(${failure})`)).toBe('TypeError: Failed to fetch');
});

test('a page hears why an upload was refused, however long it is', async () => {
  const page = await show(main);
  // The path has a broken percent escape and the body is 5 MB. The page must get a status to read,
  // not a failed upload.
  const upload = `fetch('/%zz', { method: 'POST', body: new Blob([new Uint8Array(5e6)]) })`;
  expect(await page.evaluate(`${upload}.then(({ status }) => status)`)).toBe(403);
});

test('a long recording reaches its folder whole, and not at all from a page that goes away meanwhile', async () => {
  const page = await show(main);
  // Follows the order that saving needs: choose a folder, announce name and exact size, then put
  // the body to the address given in return.
  const save = (name: string, megabytes: number) => `(async () => {
    await corvellanDesktop.recordingFolder({ op: 'choose' });
    const body = new Blob(Array(${megabytes}).fill(new Uint8Array(2 ** 20)));
    const { address } = await corvellanDesktop.recordingFolder({ op: 'expect', name: '${name}', size: body.size });
    return (await fetch(address, { method: 'PUT', body })).status;
  })()`;
  expect(await page.evaluate(save('sermon.mp4', 40))).toBe(204);
  expect((await stat(join(folder, 'sermon.mp4'))).size).toBe(40 * 2 ** 20);

  // Not awaited within the page, so the test goes on while the 200 MiB are still under way.
  await page.evaluate(`void ${save('song.mp4', 200)}`);
  const songs = async () => (await readdir(folder)).filter((name) => name.startsWith('song'));
  // Until it is whole, a recording bears the ending .part. Closing the page must remove that file
  // and leave none under the final name.
  await expect.poll(songs).toEqual(['song.mp4.part']);
  await page.close();
  await expect.poll(songs).toEqual([]);
});
