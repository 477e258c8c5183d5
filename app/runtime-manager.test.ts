/*
 * Drives RuntimeManager with real child processes and loopback servers, in a fresh temporary
 * folder for each test. The tests call tick() by hand instead of start(), so no interval runs and
 * the state moves at known steps. The service and encoder get port 1, which fetch refuses as a
 * blocked port, so their probes fail; lighting gets a port that was free a moment before.
 */
import { mkdir, mkdtemp, open, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RuntimeManager } from './runtime-manager.ts';

/** A lighting companion: answers as one, and ends when it is asked for `/end`. */
const companion = `
  import { createServer } from 'node:http';
  const port = Number(process.argv[process.argv.indexOf('--port') + 1]);
  const answer = { version: 1, url: 'http://127.0.0.1:' + port, token: 'a'.repeat(32) };
  createServer((request, response) => {
    if (request.url === '/end') process.exit(3);
    response.end(JSON.stringify(answer));
  }).listen(port, '127.0.0.1');
`;

let folder: string;
let lightingPort: number;
let runtime: RuntimeManager;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'runtime-'));
  const free = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => free.once('listening', resolve));
  lightingPort = (free.address() as AddressInfo).port;
  await new Promise((resolve) => free.close(resolve));
  runtime = new RuntimeManager(folder, join(folder, 'Diagnostics'), { servicePort: 1, encoderPort: 1, lightingPort });
});
afterEach(async () => {
  vi.restoreAllMocks();
  // Children end first, because their working directory and the log lie in the folder that is
  // removed next.
  await runtime.stop();
  await rm(folder, { recursive: true });
});

const install = async () => {
  await mkdir(join(folder, 'lighting'));
  // This type makes Node read the .js companion, which uses import, as a module.
  await writeFile(join(folder, 'lighting', 'package.json'), '{"type":"module"}');
  await writeFile(join(folder, 'lighting', 'desktop-entry.js'), companion);
};
const lighting = () => runtime.status().lighting;
/**
 * Ticks on every attempt, because only a probe made by tick() moves the state on to Ready.
 */
const settles = (state: string) =>
  vi.waitFor(async () => {
    await runtime.tick('lighting');
    expect(lighting().state).toBe(state);
  }, 5000);

test('a helper is started once it is installed, and again after it ended', async () => {
  await runtime.tick('lighting');
  expect(lighting()).toEqual({ state: 'Missing bundled runtime', owned: false, restarts: 0 });
  await install();
  await runtime.tick('lighting');
  expect(lighting()).toEqual({ state: 'Starting', owned: true, restarts: 0 });
  await settles('Ready');

  // The companion exits before it answers, so this request is expected to fail.
  await fetch(`http://127.0.0.1:${lightingPort}/end`).catch(() => {});
  await vi.waitFor(() => expect(lighting()).toEqual({ state: 'Restarting', owned: false, restarts: 1 }));
  await runtime.tick('lighting');
  expect(lighting().state).toBe('Restarting');
  // The first exit sets a delay of 1000 * 2 ** 1 = 2000 ms. This time is read after that exit, so
  // adding 2000 reaches restartAt, and tick() holds back only while the clock is below it.
  const later = Date.now() + 2000;
  vi.spyOn(Date, 'now').mockReturnValue(later);
  await runtime.tick('lighting');
  expect(lighting().state).toBe('Starting');

  await runtime.stop();
  expect(lighting().state).toBe('Stopped');
  const log = await readFile(join(folder, 'Diagnostics', 'desktop-runtime.log'), 'utf8');
  expect(log).toMatch(/^\d{4}-\S+Z lighting helper started\n\S+ lighting helper exited: code 3, signal null\n/);
});

test('a helper that is still being installed is tried again', async () => {
  await mkdir(join(folder, 'encoder'));
  const program = join(folder, 'encoder', 'corvellan-audio-bridge.exe');
  await writeFile(program, '#!/bin/sh\nsleep 9\n', { mode: 0o755 });
  // While this handle is open for writing, Linux refuses to execute the file, and tick() records
  // the failure. That sets no delay, so the tick after close() can launch at once.
  const writer = await open(program, 'r+');
  await runtime.tick('encoder');
  expect(runtime.status().encoder.state).toBe('Launch failed · see diagnostics');
  await writer.close();
  await runtime.tick('encoder');
  expect(runtime.status().encoder.state).toBe('Starting');
});

test('a helper that somebody else runs is used and left alone', async () => {
  const answer = { version: 1, url: `http://127.0.0.1:${lightingPort}`, token: 'a'.repeat(31) };
  const other = createServer((_, response) => response.end(JSON.stringify(answer)));
  await new Promise<void>((resolve) => other.listen(lightingPort, '127.0.0.1', resolve));
  await runtime.tick('lighting');
  expect(lighting().state).toBe('Missing bundled runtime');
  // With 31 characters the token was one short. The server serialises this same object for each
  // request, so the next probe sees 32.
  answer.token += 'a';
  await runtime.tick('lighting');
  expect(lighting()).toEqual({ state: 'Ready · existing helper', owned: false, restarts: 0 });
  await runtime.stop();
  expect(other.listening).toBe(true);
  other.close();
});
