import { openAnswerDoor } from './page-side/answer-door.ts';
import { askBeforeDevices } from './page-side/ask-before-devices.ts';
import {
  BRIDGE_PATH,
  type DesktopBridge,
  type FrameBridge,
  PROJECT_COMMAND,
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
  readonly #listeners = new Map<string, Set<(value: unknown) => void>>();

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
    return () => void listeners.delete(listener);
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
    if (message?.kind === 'push') for (const hear of this.#listeners.get(message.name) ?? []) hear(message.value);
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

/** Pictures and whole projects travel apart, so that a button never waits behind them. */
const roads = { control: new Road(), bulk: new Road(), files: new Road() };

/** Every request that this window may send, as functions. */
function requestsOf(from: RequestRule['from'], usual: Road): object {
  const isOffered = (rule: RequestRule) => rule.from === from && !rule.isInternal;
  const names = (Object.keys(requestRules) as RequestName[]).filter((name) => isOffered(requestRules[name]));
  const roadOf = (name: RequestName): Road => (name === 'projectFiles' ? roads.files : usual);
  return Object.fromEntries(names.map((name) => [name, (value?: unknown) => roadOf(name).ask(name, value)]));
}

const onProjectCommand = (listener: (command: unknown) => void) => roads.control.listen(PROJECT_COMMAND, listener);

function provide(name: 'corvellanDesktop' | 'corvellanFrames', bridge: object): void {
  Object.defineProperty(window, name, {
    value: Object.freeze(bridge) as DesktopBridge | FrameBridge,
    enumerable: true,
  });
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
  if (host.isConsole) {
    provide('corvellanDesktop', {
      ...requestsOf('console', roads.control),
      onProjectCommand,
      windowsAudioTransport: 'worklet-port-v1',
      answer: openAnswerDoor(host.secret),
    });
  }
  provide('corvellanFrames', requestsOf('console and outputs', roads.bulk));
  denyWindowsAtOnce();
  askBeforeDevices((wish) => roads.control.ask('permission', wish));
}
