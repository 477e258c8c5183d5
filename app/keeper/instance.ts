import { createHash } from 'node:crypto';
import { rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { text } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';

/** How somebody started the program: its arguments, and the folder that relative paths start from. */
export type Start = { readonly args: readonly string[]; readonly folder: string };

/** The right to work on a data folder. */
export type Instance = { release(): void };

const TURN_MS = 20;
const MOST_TURNS = 250;

/**
 * Makes this the one program that works on a data folder, by a socket there. When another one holds it, hands over how
 * this one was started and gives nothing.
 */
export async function takeInstance(
  path: string,
  start: Start,
  onSecondStart: (start: Start) => void,
): Promise<Instance | undefined> {
  const server = createServer({ allowHalfOpen: true }, async (socket) => {
    socket.on('error', () => {});
    try {
      onSecondStart(JSON.parse(await text(socket)));
      socket.end();
    } catch {
      socket.destroy();
    }
  });
  const turn = await takeTurn(path);
  try {
    while (!(await listen(server, path))) {
      if (await handOver(path, start)) return;
      // Left behind by a program that was killed.
      rmSync(path, { force: true });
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

function handOver(path: string, start: Start): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path, () => socket.end(JSON.stringify(start)));
    socket.resume();
    socket.once('end', () => resolve(true));
    socket.once('error', () => resolve(false));
  });
}
