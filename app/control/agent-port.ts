import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { AgentConnectionFile } from '../shared/agent-control.ts';
import { refusalCodeOf } from '../shared/refusal.ts';

const MOST_BYTES = 16_384;
const MOST_CONNECTIONS = 12;

type Reply = readonly [status: number, body: unknown];

/** One line, without the page's own stack, and short enough for an agent to read. */
export const failureText = (problem: unknown, otherwise: string): string =>
  ((problem instanceof Error && problem.message) || otherwise).slice(0, 300);

/** A door on loopback with a token of its own. It lets only programs in that have read the connection file. */
export class AgentPort {
  readonly #token = randomBytes(32).toString('hex');
  readonly #answer: (body: string) => Promise<unknown>;
  readonly #server = createServer(
    { headersTimeout: 5000, requestTimeout: 15_000, connectionsCheckingInterval: 1000 },
    (request, response) => void this.#handle(request, response),
  );
  #host = '';

  constructor(answer: (body: string) => Promise<unknown>) {
    this.#answer = answer;
    this.#server.maxConnections = MOST_CONNECTIONS;
  }

  async listen(): Promise<AgentConnectionFile> {
    await once(this.#server.listen(0, '127.0.0.1'), 'listening');
    // A connection that fails is the agent's trouble, not the service's.
    this.#server.on('error', () => {});
    this.#host = `127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
    return { url: `http://${this.#host}/agent`, token: this.#token };
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [status, body] = await this.#reply(request).catch(
      (problem): Reply => [400, { error: failureText(problem, 'Agent request failed'), code: refusalCodeOf(problem) }],
    );
    response.writeHead(status, {
      'content-type': 'application/json',
      'cache-control': 'no-store',
      'x-content-type-options': 'nosniff',
    });
    response.end(JSON.stringify(body));
  }

  async #reply(request: IncomingMessage): Promise<Reply> {
    const { host, origin, authorization = '', 'content-type': type } = request.headers;
    // A page in a browser names its origin, or a name of its own that it has pointed here.
    if (host !== this.#host || origin !== undefined || request.method !== 'POST' || request.url !== '/agent') {
      return [403, { error: 'Agent access denied' }];
    }
    const [given, due] = [Buffer.from(authorization), Buffer.from(`Bearer ${this.#token}`)];
    if (given.length !== due.length || !timingSafeEqual(given, due)) {
      return [401, { error: 'Reconnect AI Agent Control in Corvellan' }];
    }
    if (type !== 'application/json') return [415, { error: 'JSON required' }];
    let body = Buffer.alloc(0);
    // Ending the request here would take the reply with it.
    for await (const piece of request.iterator({ destroyOnReturn: false })) {
      body = Buffer.concat([body, piece]);
      if (body.length > MOST_BYTES) return [413, { error: 'Request too large' }];
    }
    return [200, await this.#answer(body.toString())];
  }
}
