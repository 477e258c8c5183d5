/*
 * Supervises three helper programs through their local HTTP answers and, for those it started,
 * their process events. A tick() probes first, and launches only when no healthy answer comes, no
 * child is running and the restart delay has passed. Results land in one Run record per helper,
 * written by ticks and by the exit and error handlers, and read by status(). start() ticks all
 * helpers once and then on an interval. stop() is final: its flag is never cleared, so later ticks
 * return at once.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { appendFileSync, existsSync, mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { ORIGIN } from './asset-router.ts';
import type { HelperState, HelperStatus } from './shared/bridge.ts';

type Key = 'service' | 'encoder' | 'lighting';

/** A program outside this one that answers over HTTP on this computer. */
type Helper = {
  readonly port: number;
  readonly path: string;
  /** Inside the runtime folder. A script is run by our own Node. */
  readonly program: string;
  readonly isHealthy: (body: Readonly<Record<string, unknown>>) => boolean;
  readonly env?: NodeJS.ProcessEnv;
};

/**
 * A set child means that this manager started the process and has not seen it end, which is what
 * ownership rests on. restartAt is on the clock of Date.now().
 */
type Run = { state: string; restarts: number; child: ChildProcess | undefined; busy: boolean; restartAt: number };

export type RuntimeOptions = {
  readonly servicePort: number;
  readonly encoderPort?: number;
  readonly lightingPort?: number;
};

const TICK_MS = 2000;
const PROBE_MS = 1200;
const LAST_WORD_MS = 4000;
const SERVICE_START_MS = 10_000;

/** Keeps the helper programs available: looks every two seconds, starts what is missing, ends what it started. */
export class RuntimeManager {
  readonly #folder: string;
  readonly #diagnostics: string;
  readonly #helpers: Readonly<Record<Key, Helper>>;
  readonly #runs: Readonly<Record<Key, Run>> = { service: newRun(), encoder: newRun(), lighting: newRun() };
  #timer: NodeJS.Timeout | undefined;
  #stopping = false;

  constructor(
    folder: string,
    diagnostics: string,
    { servicePort, encoderPort = 19777, lightingPort = 19408 }: RuntimeOptions,
  ) {
    this.#folder = folder;
    this.#diagnostics = diagnostics;
    // log() appends to a file in this folder, so the folder must exist first; one that is already
    // there is accepted.
    mkdirSync(diagnostics, { recursive: true });
    this.#helpers = {
      service: {
        port: servicePort,
        path: '/api/settings',
        program: 'service/service.js',
        isHealthy: ({ version }) => typeof version === 'string',
        env: { PORT: String(servicePort) },
      },
      encoder: {
        port: encoderPort,
        path: '/health',
        program: 'encoder/corvellan-audio-bridge.exe',
        isHealthy: ({ ok, encoderVersion }) => ok === true && typeof encoderVersion === 'string',
      },
      lighting: {
        port: lightingPort,
        path: '/discovery',
        program: 'lighting/desktop-entry.js',
        // The companion must name the very address it was asked at, so one set up for another port
        // does not count as healthy.
        isHealthy: ({ version, url, token }) =>
          version === 1 &&
          url === `http://127.0.0.1:${lightingPort}` &&
          typeof token === 'string' &&
          token.length >= 32,
      },
    };
  }

  log(message: string): void {
    try {
      appendFileSync(join(this.#diagnostics, 'desktop-runtime.log'), `${new Date().toISOString()} ${message}\n`);
    } catch (error) {
      // A full disk must not end a service.
      console.error(message, error);
    }
  }

  async probe(key: Key): Promise<boolean> {
    const { port, path, isHealthy } = this.#helpers[key];
    try {
      // The time limit covers reading the body too. A redirect, a refused connection and malformed
      // JSON all end as false, so callers have no error to handle.
      const response = await fetch(`http://127.0.0.1:${port}${path}`, {
        headers: { Origin: ORIGIN, 'X-Corvellan-Discovery': '1' },
        redirect: 'error',
        signal: AbortSignal.timeout(PROBE_MS),
      });
      return response.ok && isHealthy((await response.json()) ?? {});
    } catch {
      return false;
    }
  }

  /** Looks after one helper once. */
  async tick(key: Key): Promise<void> {
    const run = this.#runs[key];
    // A probe may take 1200 ms. Without busy, two overlapping ticks could both find no child and
    // launch twice. The extra tick is dropped, not queued.
    if (this.#stopping || run.busy) return;
    run.busy = true;
    try {
      // stop() may begin while the probe is waiting, hence the second look at #stopping: a child
      // launched then could miss the loop that ends them.
      if (await this.probe(key)) run.state = run.child ? 'Ready' : 'Ready · existing helper';
      else if (this.#stopping) return;
      // Neither ended nor started again: it may be in the middle of a stream.
      else if (run.child) run.state = 'Starting or unresponsive · see diagnostics';
      else if (Date.now() < run.restartAt) run.state = 'Restarting';
      else this.#launch(key, run);
    } catch (error) {
      // Node throws some failures at once: no memory, or a program that is still being written.
      this.#fail(key, error as NodeJS.ErrnoException);
    } finally {
      run.busy = false;
    }
  }

  /** Resolves when the service answers; the page that loads next needs it. */
  async start(): Promise<void> {
    const keys = Object.keys(this.#helpers) as Key[];
    await Promise.all(keys.map((key) => this.tick(key)));
    // Nothing awaits these ticks: tick() catches launch failures itself, and busy skips a helper
    // whose previous tick is still going.
    this.#timer = setInterval(() => {
      for (const key of keys) void this.tick(key);
    }, TICK_MS);
    // The wait also ends after ten seconds or once stop() begins, without an error, so the caller
    // can't take its end as proof of an answer.
    const latest = Date.now() + SERVICE_START_MS;
    while (!this.#stopping && Date.now() < latest && !(await this.probe('service'))) await wait(50);
  }

  status(): HelperStatus {
    return { encoder: stateOf(this.#runs.encoder), lighting: stateOf(this.#runs.lighting) };
  }

  async stop(): Promise<void> {
    // Set before a signal is sent, so that the exit handler writes Stopped and not Restarting.
    this.#stopping = true;
    clearInterval(this.#timer);
    for (const { child } of Object.values(this.#runs)) {
      if (!child) continue;
      // Listening before signalling means the exit can't be missed. Helpers end one after another,
      // each with up to four seconds; the unreferenced timer does not hold the process open.
      const ended = new Promise((resolve) => child.once('exit', resolve));
      child.kill('SIGTERM');
      await Promise.race([ended, wait(LAST_WORD_MS, undefined, { ref: false })]);
      // Has no effect on a child whose exit was already seen.
      child.kill('SIGKILL');
    }
  }

  #launch(key: Key, run: Run): void {
    const { port, program, env } = this.#helpers[key];
    const file = join(this.#folder, program);
    if (!existsSync(file)) {
      run.state = 'Missing bundled runtime';
      return;
    }
    const command = program.endsWith('.js') ? [process.execPath, file] : [file];
    const child = spawn(command[0] ?? file, [...command.slice(1), '--port', String(port)], {
      cwd: dirname(file),
      env: { ...process.env, ...env },
      // The channel closes when this program dies: then the helper ends too.
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      windowsHide: true,
    });
    run.child = child;
    run.state = 'Starting';
    child.once('spawn', () => this.log(`${key} helper started`));
    // Node also emits this event when a signal or message can't be delivered; only a child without
    // a pid never started.
    child.on('error', (error) => {
      if (!child.pid) this.#fail(key, error);
    });
    child.once('exit', (code, signal) => {
      run.child = undefined;
      run.restarts += 1;
      // Exits 1, 2 and 3 wait 2, 4 and 8 s. From the fourth on the exponent stays at 4, which
      // gives 16 s, cut to 15.
      run.restartAt = Date.now() + Math.min(15_000, 1000 * 2 ** Math.min(run.restarts, 4));
      run.state = this.#stopping ? 'Stopped' : 'Restarting';
      this.log(`${key} helper exited: code ${code}, signal ${signal}`);
    });
  }

  /**
   * Leaves restarts and restartAt alone, so a failed launch adds no delay to the next tick.
   */
  #fail(key: Key, { code = 'unknown' }: NodeJS.ErrnoException): void {
    const run = this.#runs[key];
    run.child = undefined;
    run.state = 'Launch failed · see diagnostics';
    this.log(`${key} launch failed: ${code}`);
  }
}

function newRun(): Run {
  // A restartAt of 0 lies in the past, so the first tick can launch without waiting.
  return { state: 'Checking', restarts: 0, child: undefined, busy: false, restartAt: 0 };
}

function stateOf({ state, child, restarts }: Run): HelperState {
  return { state, owned: child !== undefined, restarts };
}
