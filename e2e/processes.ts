import { readdirSync, readFileSync } from 'node:fs';

export type Process = { readonly pid: number; readonly command: string };
type Running = Process & { readonly parent: number; readonly group: number };

/**
 * The processes that work for a folder: those that name it on their command line, those in the groups that were started
 * for it, and whatever any of them starts. A group that one of them leads joins `groups`: it may outlive its leader.
 */
export function processesOf(folder: string, groups: Set<number> = new Set()): readonly Process[] {
  const running = runningProcesses();
  // The system gives the number of an ended group to somebody else.
  for (const group of groups) if (!running.some((one) => one.group === group)) groups.delete(group);
  const ours = new Set<number>();
  const isOurs = ({ command, parent, group }: Running) =>
    command.includes(folder) || ours.has(parent) || groups.has(group);
  for (let known = -1; known < ours.size; ) {
    known = ours.size;
    for (const { pid, group } of running.filter(isOurs)) {
      ours.add(pid);
      if (pid === group) groups.add(group);
    }
  }
  // One that has ended, and that its parent hasn't looked at yet, has no command line.
  return running.filter(({ pid, command }) => ours.has(pid) && command).map(({ pid, command }) => ({ pid, command }));
}

function runningProcesses(): readonly Running[] {
  return readdirSync('/proc').flatMap((entry) => {
    const pid = Number(entry);
    if (!pid || pid === process.pid) return [];
    try {
      const command = readFileSync(`/proc/${pid}/cmdline`, 'utf8').replaceAll('\0', ' ').trim();
      const stat = readFileSync(`/proc/${pid}/stat`, 'utf8');
      // Behind its name, which may hold anything: state, parent, group.
      const [, parent, group] = stat.slice(stat.lastIndexOf(')') + 2).split(' ');
      return [{ pid, command, parent: Number(parent), group: Number(group) }];
    } catch {
      // It has just ended.
      return [];
    }
  });
}

export function signalAll(processes: readonly Process[], signal: NodeJS.Signals): void {
  for (const { pid } of processes) {
    try {
      process.kill(pid, signal);
    } catch {
      // It has ended since it was listed, perhaps with the one before it.
    }
  }
}
