/*
 * Runs RuntimeManager against helpers that are really built, once for the whole run, and copied
 * for each test so that a test can damage its own copy. supervise() reads the shared folder, home
 * and ports when it is called, so a test that changes ports must do so before. Vitest runs
 * onTestFinished callbacks last registered first, so a manager is stopped before its files are
 * removed. Most tests step the manager with tick(); those that need the inventory check or the
 * search for left-over helpers go through start().
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFile, cp, mkdir, mkdtemp, open, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { buildHelpers, writeInventory } from '../../scripts/build-runtime.mjs';
import { freePort } from '../keeper/free-port.ts';
import { ffmpegOf } from './ffmpeg.ts';
import { findHelper, portsFrom } from './helper-greeting.ts';
import { findLeftOver } from './helper-process.ts';
import { RuntimeManager } from './runtime-manager.ts';
import { proofOf } from './secret.ts';

const ENCODER = 'encoder/corvellan-audio-bridge.exe';
const COMPANION = 'lighting/desktop-entry.js';

/**
 * The pristine build. Tests change the copy in folder and fetch intact programs from here again.
 */
let built: string;
let folder: string;
let ports: { servicePort: number; encoderPort: number; lightingPort: number };
let home: string;
let diagnostics: string;

beforeAll(async () => {
  built = await mkdtemp(join(tmpdir(), 'helpers-'));
  await buildHelpers(built);
  // Comes after the build, because the inventory records the fingerprints of the files that are
  // there.
  await writeInventory(built);
});
afterAll(() => rm(built, { recursive: true }));

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'runtime-'));
  folder = join(home, 'runtime');
  diagnostics = join(home, 'Diagnostics');
  await cp(built, folder, { recursive: true });
  const [servicePort, encoderPort, lightingPort] = await Promise.all([freePort(), freePort(), freePort()]);
  ports = { servicePort, encoderPort, lightingPort };
  onTestFinished(async () => {
    vi.restoreAllMocks();
    await rm(home, { recursive: true });
  });
});

function supervise(): RuntimeManager {
  // Takes the data folder, not the diagnostics folder; the log is then expected in Diagnostics
  // beneath it.
  const runtime = new RuntimeManager(folder, home, ports);
  onTestFinished(() => runtime.stop());
  return runtime;
}

const log = () => readFile(join(diagnostics, 'desktop-runtime.log'), 'utf8');
/**
 * Finds the process as a later host would, by its command line and the mark in its environment,
 * and sends SIGKILL. Nothing happens when there is no match.
 */
const kill = (program: string) =>
  findLeftOver([join(folder, program)], `CORVELLAN_DESKTOP_DATA=${diagnostics}`)?.kill();

async function stateAfterTick(runtime: RuntimeManager, key: 'encoder' | 'lighting'): Promise<string> {
  await runtime.tick(key);
  return runtime.status()[key].state;
}

/**
 * Each poll ticks again, since a helper that has begun to answer is only noticed by a probe.
 */
async function untilReady(runtime: RuntimeManager): Promise<void> {
  for (const key of ['encoder', 'lighting'] as const)
    await expect.poll(() => stateAfterTick(runtime, key)).toBe('Ready');
}

test('both helpers are started, and ended in order, each by its own hand', async () => {
  const runtime = supervise();
  await runtime.start();
  await untilReady(runtime);
  await runtime.stop();
  const stopped = { state: 'Stopped', owned: false };
  expect(runtime.status()).toMatchObject({ encoder: stopped, lighting: stopped });
  // Anchored at the end of the log: the encoder exits before lighting, as in the order of
  // helperTable(). Code 0 with no signal shows that both ended by themselves when asked.
  expect(await log()).toMatch(
    /Z encoder helper exited: code 0, signal null\n\S+Z lighting helper exited: code 0, signal null\n$/,
  );
});

test('a helper that keeps ending is started again after 2, 4, 8, 15 and 15 s', async () => {
  // Overwriting keeps the file executable. The changed program still launches because this test
  // calls tick() without start(), where the inventory check shows up.
  await writeFile(join(folder, ENCODER), '#!/bin/sh\nexit 3\n');
  const runtime = supervise();
  // A frozen clock makes the delays exact, however long the real processes take.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  await runtime.tick('encoder');
  for (const [index, seconds] of [2, 4, 8, 15, 15].entries()) {
    await expect
      .poll(() => runtime.status().encoder)
      .toEqual({ state: 'Restarting', owned: false, restarts: index + 1, trouble: 'restarting' });
    // Stops 1 ms short of the delay, then adds that last one. The first round checks 1999 and 2000
    // ms; the second starts from 2000 and checks 5999 and 6000.
    clock.mockReturnValue(performance.now() + seconds * 1000 - 1);
    expect(await stateAfterTick(runtime, 'encoder')).toBe('Restarting');
    clock.mockReturnValue(performance.now() + 1);
    expect(await stateAfterTick(runtime, 'encoder')).toBe('Starting');
  }
});

test('a helper that is missing, or still being installed, is tried again', async () => {
  const runtime = supervise();
  const program = join(folder, ENCODER);
  await rm(program);
  expect(await stateAfterTick(runtime, 'encoder')).toBe('Missing bundled runtime');
  await cp(join(built, ENCODER), program);
  const writer = await open(program, 'r+');
  // This first line keeps isForNode() from matching, so the file itself is executed, and Linux
  // refuses that while the handle is open. A script handed to Node would merely be read.
  await writer.write('#!/bin/sh\n');
  expect(await stateAfterTick(runtime, 'encoder')).toBe('Launch failed · see diagnostics');
  await writer.close();
  // Brings back the whole program, whose beginning was overwritten above.
  await cp(join(built, ENCODER), program);
  expect(await stateAfterTick(runtime, 'encoder')).toBe('Starting');
  expect(await log()).toContain('encoder launch failed: ETXTBSY');
});

test('a companion that hangs is left alone, and at the end killed', async () => {
  const ready = join(folder, 'deaf');
  // Listening for messages keeps the process alive while its channel is open, and ignoring them
  // makes it deaf to the shutdown request. The file is written after the listener is in place, so
  // its presence tells the test that the helper is ready to be deaf.
  const deaf = `process.on('message', () => {}); require('fs').writeFileSync(${JSON.stringify(ready)}, 'yes');`;
  await writeFile(join(folder, COMPANION), deaf);
  const runtime = supervise();
  await runtime.tick('lighting');
  await expect.poll(() => readFile(ready, 'utf8')).toBe('yes');
  expect(await stateAfterTick(runtime, 'lighting')).toBe('Starting or unresponsive · see diagnostics');
  await runtime.stop();
  // endHelper() waits 4000 ms after asking and then kills, which the log shows as a null code and
  // SIGKILL.
  expect(await log()).toMatch(/^\S+ lighting helper started\n\S+ lighting helper exited: code null, signal SIGKILL\n$/);
});

test('whoever holds a helper’s port is told nothing, and the helper answers at the next one', async () => {
  const heard: unknown[] = [];
  const helpers = ['encoder', 'lighting'] as const;
  const prove = proofOf(home);
  for (const name of helpers) {
    const port = ports[`${name}Port`];
    // They pass every question on to the true helper.
    const stranger = createServer(async ({ url, headers, method }, response) => {
      // Records the authorization as well, to show that no key is handed to a stranger.
      heard.push([method, url, headers.authorization]);
      const there = `http://127.0.0.1:${port + 10}${url}`;
      const asked = await fetch(there, { headers: headers as HeadersInit }).catch(() => Response.error());
      // Response.error() has status 0, which can't be sent, so a helper that is not up yet becomes
      // a 502.
      response.writeHead(asked.status || 502, Object.fromEntries(asked.headers)).end(await asked.text());
    });
    onTestFinished(() => void stranger.close());
    await once(stranger.listen(port, '127.0.0.1'), 'listening');
  }
  const runtime = supervise();
  await runtime.start();
  await untilReady(runtime);
  for (const name of helpers) {
    const port = ports[`${name}Port`];
    // The proof covers the port. An answer relayed from port + 10 therefore fails at port, and
    // only the direct greeting at port + 10 is accepted.
    expect((await findHelper(name, port, prove))?.address).toBe(`http://127.0.0.1:${port + 10}`);
  }
  // An absent authorization turns into nothing when the array becomes a string, hence the trailing
  // comma. The set folds repeated greetings into one entry.
  expect(new Set(heard.map(String))).toEqual(new Set(['GET,/greeting,']));
});

/** Somebody's connection may stand on one of them already: then all of them are others. */
async function holdAllPorts(): Promise<readonly Server[]> {
  const encoderPort = await freePort();
  const listeners = portsFrom(encoderPort).map((port) => createServer().listen(port, '127.0.0.1'));
  onTestFinished(() => listeners.forEach((listener) => void listener.close()));
  // once() rejects when a listener emits an error, such as a port already in use. A single
  // rejection starts over from another first port.
  const held = await Promise.allSettled(listeners.map((listener) => once(listener, 'listening')));
  if (held.some(({ status }) => status === 'rejected')) return holdAllPorts();
  ports = { ...ports, encoderPort };
  return listeners;
}

test('while others hold all its ports, the status says so, and the helper starts when one is free', async () => {
  const listeners = await holdAllPorts();
  const runtime = supervise();
  const trouble = async () => {
    await runtime.tick('encoder');
    return runtime.status().encoder.trouble;
  };
  await expect.poll(trouble).toBe('no-port');
  // The fourth of the ports, 30 above the first, so the helper has to get past three that are
  // taken.
  listeners[3]?.close();
  await expect.poll(trouble).toBeUndefined();
});

test('a helper that somebody else runs is used and left running; one that a host left is taken over', async () => {
  const launch = (program: string, port: number, env = {}) => {
    // Both get the same data folder as the manager, so their proofs match its secret. Only the
    // companion also gets the mark that findLeftOver() looks for, which makes it a left-over and
    // the encoder somebody else's.
    const child = spawn(join(folder, program), ['--port', String(port)], {
      env: { ...process.env, CORVELLAN_DATA: home, ...env },
    });
    onTestFinished(() => void child.kill());
    return child;
  };
  launch(ENCODER, ports.encoderPort);
  const left = launch(COMPANION, ports.lightingPort, { CORVELLAN_DESKTOP_DATA: diagnostics });
  const runtime = supervise();
  // Both must answer before start(), or the manager would find nobody and launch its own.
  await expect.poll(async () => (await runtime.probe('encoder')) && runtime.probe('lighting')).toBe(true);
  await runtime.start();
  expect(runtime.status()).toMatchObject({
    encoder: { state: 'Ready · existing helper', owned: false, restarts: 0 },
    lighting: { state: 'Ready', owned: true, restarts: 0 },
  });
  await runtime.stop();
  // The test is the parent of this process, so it can read the exit code; 0 means that it ended in
  // order.
  await expect.poll(() => left.exitCode).toBe(0);
  expect(await runtime.probe('encoder')).toBe(true);
});

const inventory = (files: object, version = 1) =>
  writeFile(join(folder, 'DESKTOP-INTEGRITY.json'), JSON.stringify({ version, files }));
const EMPTY_FILE = 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855';

// Every row makes isIntact() return false. In the last one, ../runtime-a resolves to a sibling
// whose path begins with the same characters as the runtime folder, so only the separator in the
// prefix check tells them apart.
test.each([
  ['one more byte', () => appendFile(join(folder, ENCODER), ' ')],
  ['a missing file', () => rm(join(folder, COMPANION))],
  ['no inventory', () => rm(join(folder, 'DESKTOP-INTEGRITY.json'))],
  ['an empty inventory', () => inventory({})],
  ['a later inventory', () => writeFile(join(folder, 'a'), '').then(() => inventory({ a: EMPTY_FILE }, 2))],
  [
    'a path out of the folder',
    () => writeFile(`${folder}-a`, '').then(() => inventory({ '../runtime-a': EMPTY_FILE })),
  ],
])('%s keeps both helpers off', async (_, damage) => {
  await damage();
  const runtime = supervise();
  await runtime.start();
  const off = { state: 'Package integrity failed · reinstall', owned: false, restarts: 0, trouble: 'down' };
  expect(runtime.status()).toMatchObject({ encoder: off, lighting: off });
  // Matches the entire log, so a single started helper would fail the test.
  expect(await log()).toMatch(/^\S+Z Bundled runtime integrity verification failed; helpers not started\n$/);
});

test('without a log to write to, helpers are supervised all the same', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // A directory in place of the log file makes each append fail.
  await mkdir(join(diagnostics, 'desktop-runtime.log'), { recursive: true });
  const runtime = supervise();
  await untilReady(runtime);
  kill(COMPANION);
  // No tick is needed here: the exit itself changes the status.
  await expect.poll(() => runtime.status().lighting).toMatchObject({ state: 'Restarting', owned: false, restarts: 1 });
});

test('ffmpeg is the computer’s own, unless one lies in the runtime folder: that one is held to the inventory', async () => {
  const own = ffmpegOf(folder);
  expect(own.ffmpeg).toBe('ffmpeg');
  expect(await own.verify()).toBe(true);
  const shipped = join(folder, 'encoder', 'ffmpeg.exe');
  await writeFile(shipped, 'MZ');
  // ffmpegOf() chooses when it is called, so the new file is only found by calling it again.
  const { ffmpeg, verify } = ffmpegOf(folder);
  expect(ffmpeg).toBe(shipped);
  // The inventory has no entry for this file yet, and a missing digest equals no fingerprint.
  // verify() reads the inventory anew each time, so the same function succeeds once it is
  // rewritten.
  expect(await verify()).toBe(false);
  await writeInventory(folder);
  expect(await verify()).toBe(true);
});
