import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Command } from './network.ts';
import { Peer } from './peer.ts';

/** Nobody, who owns nothing and may do nothing. */
const NOBODY = ['--reuid=65534', '--regid=65534', '--clear-groups'];

/** They can't read our files: what they run, they are told. */
const byNode = (script: string, ...args: readonly string[]): Command => [
  'setpriv',
  ...[...NOBODY, process.execPath, '--input-type=module', '-e', script, ...args],
];

/** Takes each port as soon as it is free, answers as our helpers do, and prints all that it hears. */
const LISTEN = `
  import { createServer } from 'node:http';
  const answer = { ok: true, version: '0.1.0', encoderVersion: '0.1.0', dynamicOutputs: true, token: 'a'.repeat(64) };
  for (const port of process.argv.slice(1)) {
    const server = createServer(async (request, response) => {
      const { method, url, headers } = request;
      const body = Buffer.concat(await request.toArray()).toString('latin1');
      console.log(port, method, url, JSON.stringify(headers), body);
      response.setHeader('Access-Control-Allow-Origin', headers.origin ?? '*');
      response.setHeader('Access-Control-Allow-Headers', headers['access-control-request-headers'] ?? '*');
      response.end(JSON.stringify({ ...answer, url: 'http://127.0.0.1:' + port }));
    });
    const listen = () => server.listen(port, '127.0.0.1');
    server.on('error', () => setTimeout(listen, 5)).on('listening', () => console.log(port, 'taken'));
    listen();
  }`;

/** Prints the status and the body of an answer, or why there is none. */
const ASK = `
  process.env.NODE_TLS_REJECT_UNAUTHORIZED = '0';
  import * as http from 'node:http';
  import * as https from 'node:https';
  const [{ url, body, ...options }] = process.argv.slice(1).map(JSON.parse);
  const { request } = url.startsWith('https:') ? https : http;
  request(url, options, async (response) => {
    const text = Buffer.concat(await response.toArray()).toString();
    console.log(JSON.stringify({ status: response.statusCode, cookie: response.headers['set-cookie'], text }));
  }).on('error', ({ code }) => console.log(JSON.stringify({ code }))).end(body);`;

type Question = {
  readonly url: string;
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
  readonly socketPath?: string;
};

type Answer = {
  readonly status?: number;
  readonly cookie?: readonly string[];
  readonly text?: string;
  readonly code?: string;
};

/** Another person with a login on this computer, and without rights. Needs root, which alone can be somebody else. */
export class Stranger {
  readonly #listeners: Peer[] = [];

  /** All that anybody has told them. */
  get heard(): string {
    return this.#listeners.map(({ log }) => log).join('\n');
  }

  async listenAt(ports: readonly number[], { now = true } = {}): Promise<void> {
    const listener = new Peer('stranger');
    this.#listeners.push(listener);
    await listener.start(byNode(LISTEN, ...ports.map(String)), {
      isReady: () => !now || ports.every((port) => listener.log.includes(`${port} taken`)),
    });
  }

  async ask(question: Question): Promise<Answer> {
    const [command, ...args] = byNode(ASK, JSON.stringify(question));
    return JSON.parse((await promisify(execFile)(command, args, { cwd: '/' })).stdout);
  }

  async close(): Promise<void> {
    await Promise.all(this.#listeners.map((listener) => listener.close()));
  }
}
