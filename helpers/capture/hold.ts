import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { createInterface } from 'node:readline';
import { inTurn } from '../../app/shared/in-turn.ts';
import { asRecord } from '../../app/shared/record.ts';
import { Alarm, until } from '../../app/shared/waiting.ts';
import { listAll, startTool, toolEnvironment } from './sources.ts';

/** The server tells of one change in several lines. */
const SETTLED_MS = 10;
/** For so long, the server may be moving listeners to the new usual input. */
const MOVING_MS = 1000;
/** Between two questions to the server, until its news come. */
const ASKING_MS = 100;

async function isWithin(family: number, process: number): Promise<boolean> {
  for (let id = process; id > 1; ) {
    if (id === family) return true;
    const stat = await readFile(`/proc/${id}/stat`, 'utf8').catch(() => '');
    // After the name, which may hold anything, stand its state and its parent.
    id = Number(stat.slice(stat.lastIndexOf(')') + 2).split(' ')[1]);
  }
  return false;
}

/** By their numbers: who listens in that family of processes, and to which source. */
async function listenersOf(family: number): Promise<ReadonlyMap<number, number>> {
  const found = new Map<number, number>();
  for (const { index, source, properties } of await listAll('source-outputs')) {
    const process = Number(asRecord(properties)['application.process.id']);
    if (await isWithin(family, process)) found.set(Number(index), Number(source));
  }
  return found;
}

/** Numbers are new each time that a source is plugged in; its name stays. */
type Seat = { readonly at: number; readonly home: string };

/**
 * Keeps all who listen in that family of processes at their sources, until the server ends. When the system's usual input
 * changes, and a webcam that is plugged in is enough, the server takes those there who heard the last one. Moved back once,
 * a listener stays. Who heard a source that was pulled returns with it. Whom a hand moves in the system's own settings stays
 * there, too.
 */
export async function holdListeners(family: number): Promise<void> {
  let seats: ReadonlyMap<number, Seat> = new Map();
  let changedAt = Number.NEGATIVE_INFINITY;

  /** `heardAt`: the answers may take long on a busy computer. */
  async function look(heardAt: number): Promise<void> {
    const [listeners, sources] = await Promise.all([listenersOf(family), listAll('sources')]);
    const names = new Map(sources.map(({ index, name }) => [Number(index), String(name)]));
    const places = new Map([...names].map(([index, name]) => [name, index]));
    const isMoving = heardAt - changedAt < MOVING_MS;
    const now = new Map<number, Seat>();
    for (const [listener, at] of listeners) {
      const before = seats.get(listener);
      const isChosen = !before || (before.at !== at && names.has(before.at) && !isMoving);
      const home = isChosen ? names.get(at) : before.home;
      // It was pulled between the two answers, and news of that come.
      if (home === undefined) continue;
      const place = places.get(home) ?? at;
      now.set(listener, { at: place, home });
      if (place !== at)
        execFile('pactl', ['move-source-output', `${listener}`, home], { env: toolEnvironment }, () => {});
    }
    seats = now;
  }
  await look(performance.now());

  const settled = new Alarm();
  const afterLast = inTurn();
  const news = startTool('pactl', 'subscribe');
  let isHearing = false;
  createInterface(news.stdout).on('line', (line) => {
    isHearing = true;
    const isMoving = line.includes(' on server') || line.includes("'new' on source #");
    if (isMoving) changedAt = performance.now();
    if (isMoving || line.includes(' on source-output ')) {
      const heardAt = performance.now();
      settled.set(SETTLED_MS, () => void afterLast(() => look(heardAt)).catch(() => {}));
    }
  });
  const ended = new Promise((resolve) => news.on('error', resolve).on('close', resolve));

  // The server tells of each of our questions, too. What it did before anybody heard it, is seen once then.
  const hears = async () => {
    await listAll('source-outputs');
    return isHearing || (news.exitCode ?? news.signalCode) !== null;
  };
  const lookOnce = async () => {
    await until({ restMs: ASKING_MS }, hears);
    changedAt = performance.now();
    await afterLast(() => look(changedAt));
  };
  lookOnce().catch(() => {});

  await ended;
  settled.stop();
}
