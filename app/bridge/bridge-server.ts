import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { ORIGIN, trusted } from '../origin/asset-router.ts';
import { Listeners } from '../platform/listeners.ts';
import type { Platform, PlatformWindow } from '../platform/platform.ts';
import { BRIDGE_PATH, type RequestName, requestRules } from '../shared/bridge.ts';
import { type BridgeMessage, MessageReader, toFrames } from '../shared/bridge-message.ts';
import { outputKey } from '../shared/output-windows.ts';
import { Refusal, refusalCodeOf } from '../shared/refusal.ts';
import { type KnownWindows, parse } from '../windows/window-rules.ts';

/** The socket that a request came by, for what goes on after its answer. */
export type PageLine = {
  tell(name: string, value: unknown): void;
  hear(name: string, listener: (value: unknown) => void): void;
  onClosed(listener: () => void): void;
  close(): void;
};

export type Handler = (request: unknown, window: PlatformWindow) => unknown;

export type LineHandler = (request: unknown, window: PlatformWindow, line: PageLine) => unknown;

/** What this host can do. A request without a handler is refused like one that isn't allowed. */
export type Handlers = { readonly [name in RequestName]?: LineHandler };

export type BridgeOptions = {
  readonly platform: Pick<Platform, 'windows'>;
  readonly known: Pick<KnownWindows, 'outputs' | 'isConsole'>;
  readonly handlers: Handlers;
};

type Frames = ReturnType<typeof toFrames>;

/** A page that hasn't said by then who it is isn't one of ours. */
const PATIENCE_MS = 5000;
/** A chain of plug-ins with the largest states, written out as numbers. */
const LONGEST_MESSAGE = 512 * 2 ** 20;

/** Answers what pages ask of the host. Each socket belongs to one window, which proves itself by its secret. */
export class BridgeServer {
  readonly #options: BridgeOptions;
  readonly #sockets = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE });
  /** Whose each socket is, once it has proved itself. */
  readonly #owners = new Map<WebSocket, PlatformWindow>();

  constructor(options: BridgeOptions) {
    this.#options = options;
  }

  take(request: IncomingMessage, connection: Duplex, head: Buffer): void {
    if (request.url !== BRIDGE_PATH || request.headers.origin !== ORIGIN) connection.destroy();
    else this.#sockets.handleUpgrade(request, connection, head, (socket) => this.#serve(socket));
  }

  /** Tells a page something that it hasn't asked for. One that isn't connected hears nothing. */
  tell(window: PlatformWindow, name: string, value?: unknown): void {
    const frames = toFrames({ kind: 'push', name, value });
    for (const [socket, owner] of this.#owners) if (owner === window) sendAll(socket, frames);
  }

  close(): void {
    for (const socket of this.#sockets.clients) socket.terminate();
  }

  #serve(socket: WebSocket): void {
    const reader = new MessageReader();
    const patience = setTimeout(() => socket.terminate(), PATIENCE_MS);
    const told = new Listeners<Record<string, (value: unknown) => void>>();
    const line: PageLine = {
      tell: (name, value) => sendAll(socket, toFrames({ kind: 'push', name, value })),
      hear: (name, listener) => void told.on(name, listener),
      onClosed: (listener) => void socket.once('close', listener),
      close: () => socket.close(),
    };
    let window: PlatformWindow | undefined;
    socket.binaryType = 'arraybuffer';
    socket.on('close', () => {
      clearTimeout(patience);
      this.#owners.delete(socket);
    });
    // A broken socket closes; the page opens another one.
    socket.on('error', () => {});
    socket.on('message', (data, isBinary) => {
      try {
        const message = reader.read(isBinary ? (data as ArrayBuffer) : String(data));
        if (window && message?.kind === 'ask')
          void this.#answer(message, window, line).then((frames) => sendAll(socket, frames));
        else if (window && message?.kind === 'push') told.emit(message.name, message.value);
        else if (!window && message?.kind === 'push' && message.name === 'secret') {
          window = this.#options.platform.windows.find(({ secret }) => secret === message.value);
          if (!window) return socket.terminate();
          clearTimeout(patience);
          this.#owners.set(socket, window);
        }
      } catch {
        socket.terminate();
      }
    });
  }

  async #answer(ask: Extract<BridgeMessage, { kind: 'ask' }>, window: PlatformWindow, line: PageLine): Promise<Frames> {
    const { id, name, value } = ask;
    try {
      return toFrames({ kind: 'answer', id, value: await this.#handlerFor(name, window)(value, window, line) });
    } catch (error) {
      if (!(error instanceof Refusal)) console.error(`${name}:`, error);
      const { name: kind, message } = error instanceof Error ? error : new Error(String(error));
      return toFrames({ kind: 'failure', id, name: kind, message, code: refusalCodeOf(error) });
    }
  }

  /** Looks at window and address anew each time: a page can go elsewhere while its socket lives. */
  #handlerFor(name: string, window: PlatformWindow): LineHandler {
    if (!isRequestName(name)) throw new Refusal('Unavailable');
    const { from, refusal } = requestRules[name];
    const { known, handlers } = this.#options;
    const isConsole = known.isConsole(window) && trusted(window.url);
    const isOutput = known.outputs.has(window) && outputKey(parse(window.url), ORIGIN) !== undefined;
    const handler = handlers[name];
    if (!handler || !(isConsole || (isOutput && from === 'console and outputs'))) throw new Refusal(refusal);
    return handler;
  }
}

function sendAll(socket: WebSocket, frames: Frames): void {
  for (const frame of frames) socket.send(frame);
}

function isRequestName(name: unknown): name is RequestName {
  return typeof name === 'string' && Object.hasOwn(requestRules, name);
}
