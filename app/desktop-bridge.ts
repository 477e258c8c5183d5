import {
  BRIDGE_PATH,
  type DesktopBridge,
  type FrameBridge,
  type RequestName,
  type RequestRule,
  requestRules,
} from './shared/bridge.ts';
import { type BridgeMessage, MessageReader, toFrames } from './shared/bridge-message.ts';
import { Refusal } from './shared/refusal.ts';
import { windowKind } from './shared/window-rule.ts';

/** Handed in by the host, around this script: nothing that the page can reach holds them. */
declare const host: { readonly secret: string; readonly origin: string; readonly isConsole: boolean };

type Waiting = { resolve(value: unknown): void; reject(error: Error): void };

/** One road to the host. It opens with the first request, and again after the host has been started anew. */
class Road {
  #socket: Promise<WebSocket> | undefined;
  #lastId = 0;
  readonly #waiting = new Map<number, Waiting>();

  async ask(name: RequestName, value?: unknown): Promise<unknown> {
    this.#socket ??= this.#open();
    const socket = await this.#socket;
    return new Promise((resolve, reject) => {
      const id = ++this.#lastId;
      this.#waiting.set(id, { resolve, reject });
      send(socket, { kind: 'ask', id, name, value });
    });
  }

  #open(): Promise<WebSocket> {
    const socket = new WebSocket(`wss://${location.host}${BRIDGE_PATH}`);
    const reader = new MessageReader();
    socket.binaryType = 'arraybuffer';
    socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => this.#settle(reader.read(data));
    return new Promise((resolve, reject) => {
      socket.onopen = () => {
        send(socket, { kind: 'push', name: 'secret', value: host.secret });
        resolve(socket);
      };
      socket.onclose = () => {
        const failure = new Refusal('The desktop program is starting again. Try once more.');
        this.#socket = undefined;
        reject(failure);
        for (const { reject } of this.#waiting.values()) reject(failure);
        this.#waiting.clear();
      };
    });
  }

  #settle(message: BridgeMessage | undefined): void {
    if (message?.kind !== 'answer' && message?.kind !== 'failure') return;
    const waiting = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.kind === 'answer') waiting?.resolve(message.value);
    else waiting?.reject(message.name === 'Refusal' ? new Refusal(message.message) : new Error(message.message));
  }
}

function send(socket: WebSocket, message: BridgeMessage): void {
  for (const frame of toFrames(message)) socket.send(frame);
}

/** Pictures travel apart, so that a button never waits behind them. */
const roads = { control: new Road(), bulk: new Road() };

/** Every request that this window may send, as functions. */
function bridgeFor(from: RequestRule['from'], road: Road): object {
  const names = (Object.keys(requestRules) as RequestName[]).filter((name) => requestRules[name].from === from);
  return Object.freeze(Object.fromEntries(names.map((name) => [name, (value?: unknown) => road.ask(name, value)])));
}

function provide(name: 'corvellanDesktop' | 'corvellanFrames', bridge: object): void {
  Object.defineProperty(window, name, { value: bridge as DesktopBridge | FrameBridge, enumerable: true });
}

/** The browser hands out a window before the host can deny it. The page must hear at once that it got none. */
function denyWindowsAtOnce(): void {
  const open = window.open.bind(window);
  window.open = (url = '', frameName = '', features) => {
    const address = URL.parse(url || 'about:blank', location.href);
    const kind = windowKind({ address, frameName, fromConsole: host.isConsole }, host.origin);
    return kind ? open(url, frameName, features) : null;
  };
}

// Pages of other origins get nothing, whichever window shows them.
if (location.origin === host.origin) {
  if (host.isConsole) provide('corvellanDesktop', bridgeFor('console', roads.control));
  provide('corvellanFrames', bridgeFor('console and outputs', roads.bulk));
  denyWindowsAtOnce();
}
