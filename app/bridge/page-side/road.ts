import { BRIDGE_PATH, type RequestName } from '../../shared/bridge.ts';
import { type BridgeMessage, MessageReader, toFrames } from '../../shared/bridge-message.ts';
import { Refusal } from '../../shared/refusal.ts';

type Waiting = { resolve(value: unknown): void; reject(error: Error): void };

/** One road to the host. It opens with the first request or listener, and again with a request after the host's new start. */
export class Road {
  readonly #secret: string;
  readonly #onClosed: (() => void) | undefined;
  #socket: Promise<WebSocket> | undefined;
  #lastId = 0;
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners = new Map<string, Set<(value: unknown) => void>>();

  constructor(secret: string, onClosed?: () => void) {
    this.#secret = secret;
    this.#onClosed = onClosed;
  }

  async ask(name: RequestName, value?: unknown): Promise<unknown> {
    this.#socket ??= this.#open();
    const socket = await this.#socket;
    return new Promise((resolve, reject) => {
      const id = ++this.#lastId;
      this.#waiting.set(id, { resolve, reject });
      send(socket, { kind: 'ask', id, name, value });
    });
  }

  /** Hears what the host tells unasked, while the road is open. */
  listen(name: string, listener: (value: unknown) => void): () => void {
    const listeners = this.#listeners.get(name) ?? new Set();
    this.#listeners.set(name, listeners.add(listener));
    this.#socket ??= this.#open();
    this.#socket.catch(() => {});
    return () => void listeners.delete(listener);
  }

  /** Tells the host something that needs no answer, while the road is open. */
  tell(name: string, value: unknown): void {
    this.#whenOpen((socket) => send(socket, { kind: 'push', name, value }));
  }

  close(): void {
    this.#whenOpen((socket) => socket.close());
  }

  #whenOpen(use: (socket: WebSocket) => void): void {
    this.#socket?.then(use, () => {});
  }

  #open(): Promise<WebSocket> {
    const socket = new WebSocket(location.origin.replace('https:', 'wss:') + BRIDGE_PATH);
    const reader = new MessageReader();
    socket.binaryType = 'arraybuffer';
    socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => this.#settle(reader.read(data));
    return new Promise((resolve, reject) => {
      socket.onopen = () => {
        send(socket, { kind: 'push', name: 'secret', value: this.#secret });
        resolve(socket);
      };
      socket.onclose = () => {
        const failure = new Refusal('The desktop program is starting again. Try once more.', 'host-gone');
        this.#socket = undefined;
        reject(failure);
        for (const { reject } of this.#waiting.values()) reject(failure);
        this.#waiting.clear();
        this.#onClosed?.();
      };
    });
  }

  #settle(message: BridgeMessage | undefined): void {
    if (message?.kind === 'push') for (const hear of this.#listeners.get(message.name) ?? []) hear(message.value);
    if (message?.kind !== 'answer' && message?.kind !== 'failure') return;
    const waiting = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.kind === 'answer') waiting?.resolve(message.value);
    else if (message.name === 'Refusal') waiting?.reject(new Refusal(message.message, message.code));
    else waiting?.reject(new Error(message.message));
  }
}

function send(socket: WebSocket, message: BridgeMessage): void {
  for (const frame of toFrames(message)) socket.send(frame);
}
