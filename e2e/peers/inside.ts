import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { createServer, request } from 'node:http';
import { join } from 'node:path';
import { json } from 'node:stream/consumers';
import { fileURLToPath } from 'node:url';
import type { Namespace } from './network.ts';
import { Peer } from './peer.ts';

type Calls = Readonly<Record<string, (...args: never[]) => unknown>>;

const SOCKET = 'calls.sock';
const root = fileURLToPath(new URL('../..', import.meta.url));

/**
 * Runs one of our own modules in a namespace. It hands its functions to `serveCalls`, and the test calls them through a
 * Unix socket, with JSON both ways.
 */
export async function runInside<T extends Calls>(space: Namespace, module: URL) {
  const peer = new Peer('inside');
  const socketPath = join(peer.folder, SOCKET);
  const load = `const [root, file] = process.argv.slice(1);
    const vite = require('node:module').createRequire(root).resolve('vite');
    import(vite).then(({ runnerImport }) => runnerImport(file, { root }));`;
  await peer.start(space.enter([process.execPath, '-e', load, root, fileURLToPath(module)]), {
    isReady: () => existsSync(socketPath),
  });

  async function call<Name extends keyof T>(name: Name, ...args: Parameters<T[Name]>) {
    const asking = request({ socketPath, method: 'POST', agent: false }).end(JSON.stringify({ name, args }));
    const [response] = await once(asking, 'response').catch(() => Promise.reject(new Error(peer.log)));
    const { result, error } = (await json(response)) as { result: Awaited<ReturnType<T[Name]>>; error?: string };
    if (error) throw new Error(error);
    return result;
  }
  return { call, peer };
}

export function serveCalls(calls: Calls): void {
  createServer(async (asked, response) => {
    const { name, args } = (await json(asked)) as { name: string; args: never[] };
    try {
      response.end(JSON.stringify({ result: await calls[name]?.(...args) }));
    } catch (problem) {
      response.end(JSON.stringify({ error: String(problem) }));
    }
  }).listen(SOCKET);
}
