import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { dirname } from 'node:path';
import type { Memory, ToHost, ToKeeper } from '../platform/keeper-messages.ts';
import { growingPause, within } from '../shared/waiting.ts';

export type HostStart = {
  readonly program: string;
  readonly args: readonly string[];
  readonly folder: string;
  readonly env: NodeJS.ProcessEnv;
  /** Has the browser open a window for the console. The ones that a host can open come with tabs and an address bar. */
  readonly openWindow: () => void;
};

/** Runs the host beside the browser, and again when it crashes: the windows stand there meanwhile. */
export class HostRunner {
  /** Why the host could not start, in its own words. */
  failure: string | undefined;
  /** The host has begun to quit, and shows no window any more. */
  #isQuitting = false;
  #process: ChildProcess | undefined;
  #memory: Memory = { windows: {} };
  /** What the next host has yet to hear. */
  #unheard: ToHost[] = [];
  #hasStarted = false;
  #isEnding = false;

  /** Resolves when the host has ended for good. Gives whether it ever completed its start. */
  async run(start: HostStart, browser: ChildProcess): Promise<boolean> {
    const browserEnded = once(browser, 'exit');
    let pause = 0;
    let next = start;
    while (isRunning(browser) && !this.#isEnding) {
      const launched = Date.now();
      const code = await this.#runOnce(next, browser);
      // What the program was started with is open by now, and must not be opened again over a service in progress.
      next = { ...start, args: [], folder: dirname(start.program) };
      if (code === 0 || this.#isEnding || !this.#hasStarted || !isRunning(browser)) break;
      console.error('The host ended unexpectedly and starts again. What the windows show stays.');
      pause = growingPause(pause, Date.now() - launched);
      await within(pause, browserEnded);
    }
    return this.#hasStarted;
  }

  /** Gives whether a host will act on it. */
  tell(message: ToHost): boolean {
    if (this.#isQuitting || this.#isEnding) return false;
    if (this.#process?.connected) this.#process.send(message);
    else this.#unheard.push(message);
    return true;
  }

  /** Has it quit in good order, as without a keeper it does. Gives whether there was a host to hear it. */
  end(): boolean {
    this.#isEnding = true;
    if (!this.#process?.connected) return false;
    this.#process.disconnect();
    return true;
  }

  kill(): void {
    this.#process?.kill('SIGKILL');
  }

  async #runOnce(start: HostStart, browser: ChildProcess): Promise<number | null> {
    const { program, args, folder, env, openWindow } = start;
    const [, , , commands, answers] = browser.stdio;
    const host = spawn(process.execPath, [program, ...args], {
      cwd: folder,
      env,
      detached: true,
      windowsHide: true,
      stdio: ['ignore', 'inherit', 'inherit', commands, answers, 'ipc'],
    });
    this.#process = host;
    this.#isQuitting = false;
    const ended = new Promise<number | null>((resolve) => {
      host.once('exit', resolve);
      // Also told when a message comes too late for a host that has just died: `exit` follows then.
      host.on('error', () => host.pid ?? resolve(null));
    });
    host.on('message', (message: ToKeeper) => {
      if (message.type === 'memory') this.#memory = message.memory;
      else if (message.type === 'failed') this.failure = message.reason;
      else if (message.type === 'ending') this.#isQuitting = true;
      else if (message.type === 'window-wanted') openWindow();
      else this.#hasStarted = true;
    });
    const unheard = this.#unheard;
    this.#unheard = [];
    for (const message of [{ type: 'memory', memory: this.#memory } as const, ...unheard]) host.send(message);
    const code = await ended;
    this.#process = undefined;
    return code;
  }
}

export const isRunning = ({ exitCode, signalCode }: ChildProcess) => exitCode === null && signalCode === null;
