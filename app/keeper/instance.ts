import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { realpathSync, rmSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { dirname } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { socketIn } from '../runtime/socket-place.ts';
import { until } from '../shared/waiting.ts';

/** How somebody started the program: its arguments, and the folder that relative paths start from. */
export type Start = { readonly args: readonly string[]; readonly folder: string };

/** The right to work on a data folder. */
export type Instance = { release(): void };

const TURN_MS = 20;
const MOST_TURNS = 250;
const ENDING_MS = 100;

/** Where the program that works on a data folder hears of others. On Windows no socket has a file, but a pipe a name. */
export function instanceAddress(folder: string, platform: NodeJS.Platform = process.platform): string {
  return platform === 'win32'
    ? `\\\\.\\pipe\\${nameFor(folder.toLowerCase())}`
    : socketIn(folder, 'instance', platform);
}

/**
 * Makes this the one program that holds an address. When another one does, hands over how this one was started and
 * gives nothing. One that is about to end refuses (`onSecondStart` gives `false`), and the new one waits for its place.
 */
export async function takeInstance(
  address: string,
  start: Start,
  onSecondStart: (start: Start) => boolean,
): Promise<Instance | undefined> {
  const server = createServer(async (socket) => {
    socket.on('error', () => {});
    try {
      const answer = onSecondStart(JSON.parse(await readLine(socket))) ? 'taken' : 'ending';
      socket.end(`${answer}\n`, () => socket.destroy());
    } catch {
      socket.destroy();
    }
  });
  const turn = await takeTurn(address);
  try {
    while (!(await listen(server, address))) {
      const answer = await handOver(address, start);
      if (answer === 'taken') return;
      // Nobody listens: left behind by a program that was killed. A pipe never is.
      if (answer === undefined && !address.startsWith('\\')) rmSync(address, { force: true });
      else await wait(ENDING_MS);
    }
    return { release: () => server.close() };
  } finally {
    turn.close();
  }
}

const nameFor = (place: string) => `corvellan-${createHash('sha256').update(place).digest('hex')}`;

/**
 * Of two programs that start at once, each could take the other's new socket for one left behind. So they take turns,
 * by a socket without a file, which Linux frees however its holder ends.
 */
async function takeTurn(address: string): Promise<Server> {
  const turn = createServer();
  if (process.platform !== 'linux') return turn;
  // A long path has another short name in each program.
  const name = `\0${nameFor(realpathSync(dirname(address)))}`;
  await until({ restMs: TURN_MS, tries: MOST_TURNS }, () => listen(turn, name));
  return turn;
}

function listen(server: Server, address: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const succeed = () => {
      server.off('error', fail);
      resolve(true);
    };
    const fail = (error: NodeJS.ErrnoException) => {
      server.off('listening', succeed);
      if (error.code === 'EADDRINUSE') resolve(false);
      else reject(error);
    };
    server.once('error', fail).once('listening', succeed).listen(address);
  });
}

/** What the program behind the address answers. Nothing when there is none. */
async function handOver(address: string, start: Start): Promise<string | undefined> {
  const socket = connect(address);
  try {
    await once(socket, 'connect');
  } catch {
    return undefined;
  }
  socket.on('error', () => {}).write(`${JSON.stringify(start)}\n`);
  const answer = await readLine(socket);
  socket.destroy();
  return answer;
}

/** Whoever speaks keeps its side open: a pipe of Windows closes only as a whole. Empty when the other has gone. */
async function readLine(socket: Socket): Promise<string> {
  for await (const line of createInterface(socket)) return line;
  return '';
}
