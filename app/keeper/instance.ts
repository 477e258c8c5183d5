import { unlinkSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { text } from 'node:stream/consumers';

/** How somebody started the program: its arguments, and the folder that relative paths start from. */
export type Start = { readonly args: readonly string[]; readonly folder: string };

/**
 * Makes this the one program that works on a data folder, by a socket there. When another one holds it, hands over how
 * this one was started and gives `false`.
 */
export async function takeInstance(
  path: string,
  start: Start,
  onSecondStart: (start: Start) => void,
): Promise<boolean> {
  const server = createServer({ allowHalfOpen: true }, async (socket) => {
    socket.on('error', () => {});
    try {
      onSecondStart(JSON.parse(await text(socket)));
      socket.end();
    } catch {
      socket.destroy();
    }
  });
  while (!(await listen(server, path))) {
    if (await handOver(path, start)) return false;
    // Left behind by a program that was killed.
    unlinkSync(path);
  }
  return true;
}

function listen(server: Server, path: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const fail = (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(false) : reject(error));
    server.once('error', fail);
    server.listen(path, () => {
      server.off('error', fail);
      resolve(true);
    });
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
