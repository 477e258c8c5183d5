import {
  type DesktopBridge,
  type FrameBridge,
  PROJECT_COMMAND,
  type RequestName,
  type RequestRule,
  requestRules,
} from '../shared/bridge.ts';
import type { Loose } from '../shared/record.ts';
import { windowKind } from '../shared/window-rule.ts';
import { openAnswerDoor } from './page-side/answer-door.ts';
import { askBeforeDevices } from './page-side/ask-before-devices.ts';
import { relayAudioPorts } from './page-side/audio-ports.ts';
import { PluginBlocks } from './page-side/plugin-blocks.ts';
import { Road } from './page-side/road.ts';
import { TakeRoad } from './page-side/take-road.ts';

/** Handed in by the host, around this script: nothing that the page can reach holds them. */
declare const host: {
  readonly secret: string;
  readonly origin: string;
  readonly isConsole: boolean;
  readonly stun: string;
};

/** Pictures, sound and whole projects travel apart, so that a button never waits behind them. */
const roads = {
  control: new Road(host.secret),
  bulk: new Road(host.secret),
  files: new Road(host.secret),
  sound: new Road(host.secret),
};
const ownRoads: { readonly [Name in RequestName]?: Road } = {
  projectFiles: roads.files,
};

const pluginBlocks = new PluginBlocks(host.secret);
const takes = new TakeRoad(host.secret);

/** Every request that this window may send, as functions. */
function requestsOf(from: RequestRule['from'], usual: Road): object {
  const isOffered = (rule: RequestRule) => rule.from === from && !rule.isInternal;
  const names = (Object.keys(requestRules) as RequestName[]).filter((name) => isOffered(requestRules[name]));
  const roadOf = (name: RequestName): Road => ownRoads[name] ?? usual;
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
      vst3(request: Loose) {
        if (request.op === 'connect') return pluginBlocks.connect(request);
        if (request.op === 'close') pluginBlocks.end(request.chain);
        return roads.sound.ask('vst3', request);
      },
      multitrack: (request: unknown) => takes.ask(request),
      onProjectCommand,
      windowsAudioTransport: 'worklet-port-v1',
      answer: openAnswerDoor(host.secret),
    });
    relayAudioPorts(host.secret);
  }
  provide('corvellanFrames', requestsOf('console and outputs', roads.bulk));
  Object.defineProperty(window, 'corvellanStun', { value: host.stun });
  denyWindowsAtOnce();
  askBeforeDevices((wish) => roads.control.ask('permission', wish));
}
