import type { ChildProcess } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { until, within } from '../shared/waiting.ts';

const LAST_WORD_MS = 4000;
const LOOK_MS = 100;

export type Exit = { readonly code: number | null; readonly signal: string | null };

/** A running helper that this host answers for. */
export type HelperProcess = {
  readonly exited: Promise<Exit>;
  /** Asks it to end in good order. */
  askToEnd(): void;
  kill(): void;
};

/** One that this host has started. It is asked by a message: what Node calls a signal, Windows ends at once. */
export function ownChild(child: ChildProcess): HelperProcess {
  return {
    exited: new Promise((resolve) => child.once('exit', (code, signal) => resolve({ code, signal }))),
    askToEnd: () => void (child.connected ? child.send('shutdown') : child.kill()),
    kill: () => void child.kill('SIGKILL'),
  };
}

/**
 * One that a host before this one left running: it runs the command, and carries the mark that only a host puts into a
 * helper's environment. Nothing is written down for this, so a full disk or a number used twice can't mislead it.
 */
export function findLeftOver(command: readonly string[], mark: string): HelperProcess | undefined {
  const isIt = (pid: number) =>
    told(pid, 'cmdline').includes(`\0${command.join('\0')}\0`) && told(pid, 'environ').includes(`\0${mark}\0`);
  const pid = runningProcesses().find(isIt);
  if (pid === undefined) return;
  const signal = (name: NodeJS.Signals) => () => {
    try {
      if (isIt(pid)) process.kill(pid, name);
    } catch {
      // It has just ended.
    }
  };
  // Only a parent hears how a process ends.
  async function watch(pid: number): Promise<Exit> {
    await until({ restMs: LOOK_MS }, () => !isIt(pid));
    return { code: null, signal: null };
  }
  return { exited: watch(pid), askToEnd: signal('SIGTERM'), kill: signal('SIGKILL') };
}

export async function endHelper({ exited, askToEnd, kill }: HelperProcess): Promise<void> {
  askToEnd();
  if (await within(LAST_WORD_MS, exited)) return;
  kill();
  // One that waits for a broken device doesn't even end now.
  await within(LAST_WORD_MS, exited);
}

function runningProcesses(): readonly number[] {
  if (process.platform !== 'linux') return [];
  return readdirSync('/proc').map(Number).filter(Boolean);
}

/** Words, each between zero bytes. Nothing for a process that has ended or is somebody else's. */
function told(pid: number, what: 'cmdline' | 'environ'): string {
  try {
    return `\0${readFileSync(`/proc/${pid}/${what}`, 'utf8')}`;
  } catch {
    return '';
  }
}
