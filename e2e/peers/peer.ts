import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { appendFileSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { until } from '../patience.ts';

const END_MS = 3000;

type Start = {
  readonly env?: NodeJS.ProcessEnv;
  /** Asked again and again, until the program answers. */
  readonly isReady: () => Promise<boolean> | boolean;
};

/** A real program at the other end of a protocol, with a folder of its own. Ports come from `freePort`. */
export class Peer {
  readonly folder: string;
  readonly #log: string;
  #program: ChildProcess | undefined;
  readonly #kill = () => this.#signal('SIGKILL');

  constructor(name: string) {
    this.folder = mkdtempSync(join(tmpdir(), `peer-${name}-`));
    this.#log = join(this.folder, 'peer.log');
    appendFileSync(this.#log, '');
  }

  /** All that it has printed. */
  get log(): string {
    return readFileSync(this.#log, 'utf8');
  }

  /** Also once more after `stop`, in the same folder. */
  async start([command, ...args]: readonly [string, ...string[]], { env, isReady }: Start): Promise<ChildProcess> {
    // A group of its own: its workers end with it.
    const program = spawn(command, args, { cwd: this.folder, env: { ...process.env, ...env }, detached: true });
    await once(program, 'spawn');
    this.#program = program;
    process.once('exit', this.#kill);
    for (const output of [program.stdout, program.stderr]) output.on('data', (text) => appendFileSync(this.#log, text));
    await until(`${command} to answer`, async () => {
      if (hasEnded(program)) throw new Error(`${command} ended at its start:\n${this.log}`);
      return isReady();
    });
    return program;
  }

  /** With `SIGKILL` an accident, without a last word. */
  async stop(signal: NodeJS.Signals = 'SIGTERM'): Promise<void> {
    const program = this.#program;
    if (!program) return;
    const ended = hasEnded(program) || once(program, 'exit');
    this.#signal(signal);
    await Promise.race([ended, wait(END_MS, undefined, { ref: false })]);
    this.#kill();
    await ended;
    for (const output of [program.stdout, program.stderr]) output?.destroy();
    process.off('exit', this.#kill);
    this.#program = undefined;
  }

  async close(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true, force: true });
  }

  #signal(signal: NodeJS.Signals): void {
    try {
      if (this.#program?.pid) process.kill(-this.#program.pid, signal);
    } catch {
      // Nothing of it is left.
    }
  }
}

const hasEnded = ({ exitCode, signalCode }: ChildProcess) => exitCode !== null || signalCode !== null;
