import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';

/** How somebody started the program: its arguments, and the folder that relative paths start from. */
export type Start = { readonly args: readonly string[]; readonly folder: string };

/** The right to work on a data folder. */
export type Instance = { release(): void };

const TURN_MS = 20;
const MOST_TURNS = 250;
const ENDING_MS = 100;

/**
 * Makes this the one program that works on a data folder, by a socket there. When another one holds it, hands over how
 * this one was started and gives nothing. One that is about to end refuses (`onSecondStart` gives `false`), and the new
 * one waits for its place.
 */
export async function takeInstance(
  path: string,
  start: Start,
  onSecondStart: (start: Start) => boolean,
): Promise<Instance | undefined> {
  const server = createServer({ allowHalfOpen: true }, async (socket) => {
    socket.on('error', () => {});
    try {
      socket.end(onSecondStart(JSON.parse(await readAll(socket))) ? 'taken' : 'ending');
    } catch {
      socket.destroy();
    }
  });
  const turn = await takeTurn(path);
  try {
    while (!(await listen(server, path))) {
      const answer = await handOver(path, start);
      if (answer === 'taken') return;
      // Nobody listens: left behind by a program that was killed.
      if (answer === undefined) rmSync(path, { force: true });
      else await wait(ENDING_MS);
    }
    return { release: () => server.close() };
  } finally {
    turn.close();
  }
}

/**
 * Of two programs that start at once, each could take the other's new socket for one left behind. So they take turns,
 * by a socket without a file, which Linux frees however its holder ends.
 */
async function takeTurn(path: string): Promise<Server> {
  const turn = createServer();
  if (process.platform !== 'linux') return turn;
  const name = `\0corvellan-${createHash('sha256').update(path).digest('hex')}`;
  for (let tries = 0; tries < MOST_TURNS && !(await listen(turn, name)); tries++) await wait(TURN_MS);
  return turn;
}

function listen(server: Server, path: string): Promise<boolean> {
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
    server.once('error', fail).once('listening', succeed).listen(path);
  });
}

/** What the program behind the socket answers. Nothing when there is none. */
function handOver(path: string, start: Start): Promise<string | undefined> {
  const socket = connect(path, () => socket.end(JSON.stringify(start)));
  return readAll(socket).catch(() => undefined);
}

/** Unlike a stream's own consumers, this leaves the socket open for an answer. */
async function readAll(socket: Socket): Promise<string> {
  let words = '';
  socket.setEncoding('utf8').on('data', (more) => {
    words += more;
  });
  await once(socket, 'end');
  return words;
}
