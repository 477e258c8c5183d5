import { randomInt } from 'node:crypto';
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.d.ts';
import { Endings } from '../shared/endings.ts';
import { Listeners } from './listeners.ts';
import type { Ending } from './platform.ts';

type Commands = ProtocolMapping.Commands;
type Events = { [E in keyof ProtocolMapping.Events]: (...args: ProtocolMapping.Events[E]) => void };

/** One message of the browser's protocol, either way. Without a session it concerns the browser as a whole. */
export type Message = {
  readonly id?: number;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
  readonly sessionId?: string;
};

type Receiver = (message: Message) => void;

/** The browser's control pipe: JSON texts, each ended by a zero byte. */
export class Connection {
  readonly #output: Writable;
  readonly #receivers = new Map<string | undefined, Receiver>();
  readonly #endings = new Set<() => void>();
  #parts: Buffer[] = [];

  constructor(input: Readable, output: Writable) {
    this.#output = output;
    input.on('data', (data: Buffer) => this.#read(data));
    input.on('close', () => {
      for (const ending of this.#endings) ending();
    });
    // A browser that dies resets the pipe; `close` follows.
    input.on('error', () => {});
    output.on('error', () => {});
    // Whoever held the pipe before may have died in the middle of a message.
    output.write('\0');
  }

  post(message: Message): void {
    this.#output.write(`${JSON.stringify(message)}\0`);
  }

  receive(sessionId: string | undefined, receiver: Receiver): Ending {
    this.#receivers.set(sessionId, receiver);
    return () => this.#receivers.delete(sessionId);
  }

  onEnd(listener: () => void): Ending {
    this.#endings.add(listener);
    return () => this.#endings.delete(listener);
  }

  #read(data: Buffer): void {
    let start = 0;
    for (let end = data.indexOf(0); end !== -1; end = data.indexOf(0, start)) {
      const text = Buffer.concat([...this.#parts, data.subarray(start, end)]).toString();
      this.#parts = [];
      start = end + 1;
      const message = parse(text);
      if (message) this.#deliver(message);
    }
    if (start < data.length) this.#parts.push(data.subarray(start));
  }

  #deliver(message: Message): void {
    const { sessionId, method } = message;
    const receiver = this.#receivers.get(sessionId);
    if (receiver) receiver(message);
    // A session of a host that died. What it was asked stands over the page, which waits: the answer is no.
    else if (method === 'Page.javascriptDialogOpening')
      this.post({ id: 0, method: 'Page.handleJavaScriptDialog', params: { accept: false }, sessionId });
  }
}

/** The first text can be the end of a message whose beginning the host before has read. */
function parse(text: string): Message | undefined {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

type Answer = { resolve(result: unknown): void; reject(error: Error): void };

/** A talk with one page, or with the browser as a whole when it has no id. */
export class Session {
  readonly id: string | undefined;
  readonly #connection: Connection;
  readonly #answers = new Map<number, Answer>();
  readonly #listeners = new Listeners<Events>();
  readonly #endings: Endings;
  // Answers meant for the host before this one can still be on their way: theirs is another number.
  #lastId = randomInt(1_000_000, 1_000_000_000);
  #closed = false;

  constructor(connection: Connection, id?: string) {
    this.id = id;
    this.#connection = connection;
    this.#endings = new Endings([
      connection.receive(id, (message) => this.#receive(message)),
      connection.onEnd(() => this.close()),
    ]);
  }

  send<M extends keyof Commands>(
    method: M,
    ...[params]: Commands[M]['paramsType']
  ): Promise<Commands[M]['returnType']> {
    if (this.#closed) return Promise.reject(new Error(`${method}: the page is closed`));
    this.#lastId += 1;
    const id = this.#lastId;
    return new Promise((resolve, reject) => {
      this.#answers.set(id, {
        resolve: (result) => resolve(result as Commands[M]['returnType']),
        reject: (error) => reject(new Error(`${method}: ${error.message}`)),
      });
      this.#connection.post({ id, method, params, sessionId: this.id });
    });
  }

  /** The talk with a part of this page that has a process of its own. */
  part(id: string): Session {
    return new Session(this.#connection, id);
  }

  /** Sends what nobody waits for. A page that has gone meanwhile needs nothing any more. */
  post<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): void {
    this.send(method, ...params).catch(() => {});
  }

  on<E extends keyof Events>(event: E, listener: Events[E]): Ending {
    return this.#listeners.on(event, listener);
  }

  /** The page is gone: whoever still waits for it hears so. */
  close(): void {
    this.#closed = true;
    this.#endings.end();
    for (const { reject } of this.#answers.values()) reject(new Error('the page is closed'));
    this.#answers.clear();
  }

  #receive({ id, method, params, result, error }: Message): void {
    if (method) this.#listeners.emit(method as keyof Events, ...([params] as never));
    const answer = id === undefined ? undefined : this.#answers.get(id);
    if (!answer || id === undefined) return;
    this.#answers.delete(id);
    if (error) answer.reject(new Error(error.message));
    else answer.resolve(result);
  }
}
