import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { helperCommand } from '../../runtime/helper-command.ts';
import { asRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';

const MOST_PENDING = 13;
const RETIRING_MS = 250;

/** It has enough to do: no plug-in is to blame. */
export class Overloaded extends Refusal {}

const stopped = () => new Refusal('VST3 worker stopped; audio bypassed', 'plugins-stopped');

type Waiting = { resolve(result: unknown): void; reject(problem: Refusal): void; readonly timer: NodeJS.Timeout };

/** One process of the plug-in helper. Requests and answers are lines of JSON, matched by their ids. */
export class Worker {
  closed = false;
  readonly #process: ChildProcessWithoutNullStreams;
  readonly #pending = new Map<unknown, Waiting>();
  #serial = 0;
  #retiring = false;

  constructor(exe: string) {
    const close = () => this.close();
    this.#process = spawn(...helperCommand(exe, []), { windowsHide: true })
      .on('error', close)
      .on('exit', close);
    this.#process.stdin.on('error', close);
    this.#process.stderr.resume();
    createInterface(this.#process.stdout).on('line', (line) => this.#hear(line));
  }

  get pid(): number | undefined {
    return this.#process.pid;
  }

  /** A process that doesn't answer in time is ended. */
  call(op: string, fields: object = {}, milliseconds = 5000): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.closed) throw stopped();
      if (this.#pending.size >= MOST_PENDING) throw new Overloaded('VST3 worker overloaded; audio bypassed');
      const id = ++this.#serial;
      const giveUp = () => {
        if (!this.#pending.delete(id)) return;
        reject(new Refusal('VST3 worker timed out; audio bypassed', 'plugins-stopped'));
        this.close();
      };
      this.#process.stdin.write(`${JSON.stringify({ id, op, ...fields })}\n`);
      // When it was the host that was busy, the answer lies in the pipe: that is read first.
      this.#pending.set(id, { resolve, reject, timer: setTimeout(() => setImmediate(giveUp), milliseconds) });
    });
  }

  /** Another has taken its place. It may finish the blocks that it has. */
  retire(): void {
    this.#retiring = true;
    if (this.#pending.size === 0) this.close();
    else setTimeout(() => this.close(), RETIRING_MS).unref();
  }

  close(): void {
    if (this.closed) return;
    this.closed = true;
    for (const { reject, timer } of this.#pending.values()) {
      clearTimeout(timer);
      reject(stopped());
    }
    this.#pending.clear();
    this.#process.kill('SIGKILL');
  }

  #hear(line: string): void {
    try {
      const { id, result, error } = asRecord(JSON.parse(line));
      const waiting = this.#pending.get(id);
      this.#pending.delete(id);
      clearTimeout(waiting?.timer);
      if (error) waiting?.reject(new Refusal(String(error)));
      else waiting?.resolve(result);
      if (this.#retiring && this.#pending.size === 0) this.close();
    } catch {
      this.close();
    }
  }
}
