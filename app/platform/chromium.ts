import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { Socket } from 'node:net';
import type { Protocol } from 'devtools-protocol';
import { ChromiumWindow } from './chromium-window.ts';
import { createDisplays } from './displays.ts';
import type { Memory, ToHost, ToKeeper } from './keeper-messages.ts';
import { Listeners } from './listeners.ts';
import type {
  Bounds,
  Display,
  Ending,
  MainWindowOptions,
  PageRight,
  Platform,
  PlatformWindow,
  WindowDecision,
  WindowRequest,
} from './platform.ts';
import { Connection, Session } from './protocol.ts';
import { isSoundProcess } from './sound-process.ts';
import { listMonitors } from './x11.ts';

/**
 * The keeper started this process: it speaks by messages, and passes on the pipe of the browser that it holds. The browser
 * may take a while yet: there are windows after `watchWindows`.
 */
export async function connectChromium(): Promise<ChromiumPlatform> {
  const [first]: ToHost[] = await once(process, 'message');
  if (first?.type !== 'memory') throw new Error('The keeper says first what the host before this one left behind');
  const connection = new Connection(new Socket({ fd: 4, writable: false }), new Socket({ fd: 3, readable: false }));
  return new ChromiumPlatform(connection, first.memory);
}

/** A keeper that has died hears nothing. */
function tellKeeper(message: ToKeeper, then = () => {}): void {
  process.send?.(message, undefined, undefined, then);
}

type PlatformEvents = {
  arrival: () => void;
  child: (child: PlatformWindow, request: WindowRequest) => void;
  'second-start': (args: readonly string[], folder: string) => void;
  accelerator: (keys: string, window: PlatformWindow) => void;
};

/** A window that waits for the host's word. A held one hasn't run any script yet, and its opener waits with it. */
type Arrival = { readonly window: ChromiumWindow; readonly openerId: string | undefined; readonly isHeld: boolean };

/** As the browser calls them. */
const rights: Readonly<Record<PageRight, Protocol.Browser.PermissionDescriptor>> = {
  camera: { name: 'camera' },
  'clipboard-read': { name: 'clipboard-read' },
  'display-capture': { name: 'display-capture' },
  fullscreen: { name: 'fullscreen', allowWithoutGesture: true },
  'local-fonts': { name: 'local-fonts' },
  'local-network': { name: 'local-network' },
  'local-network-access': { name: 'local-network-access' },
  'loopback-network': { name: 'loopback-network' },
  microphone: { name: 'microphone' },
  midi: { name: 'midi' },
  'midi-sysex': { name: 'midi', sysex: true },
  notifications: { name: 'notifications' },
  'speaker-selection': { name: 'speaker-selection' },
  'window-management': { name: 'window-management' },
};

/** Left alone, the browser would put questions of its own about these. */
const neverGranted = [{ name: 'geolocation' }, { name: 'idle-detection' }];

class ChromiumPlatform implements Platform {
  readonly windows: ChromiumWindow[] = [];
  mainWindow: ChromiumWindow | undefined;
  readonly displays = createDisplays(() => this.#listDisplays());
  readonly isTakenOver: boolean;
  readonly #connection: Connection;
  readonly #browser: Session;
  readonly #ended: Promise<void>;
  /** What the host before this one left behind. */
  readonly #before: Memory;
  #serviceWindow: string | undefined;
  readonly #listeners = new Listeners<PlatformEvents>();
  #rule: (request: WindowRequest) => WindowDecision = () => ({ allow: false });
  /** They wait until there is a main window. */
  #arrivals: Arrival[] = [];
  /** Second starts that came before anybody listened. */
  readonly #unheard: Parameters<PlatformEvents['second-start']>[] = [];

  constructor(connection: Connection, before: Memory) {
    this.#connection = connection;
    this.#browser = new Session(connection);
    this.#before = before;
    this.#serviceWindow = before.serviceWindow;
    this.isTakenOver = before.mainWindow !== undefined;
    this.#ended = new Promise((resolve) => connection.onEnd(resolve));
    process.on('message', (message: ToHost) => {
      if (message.type !== 'second-start') return;
      const { args, folder } = message;
      if (this.#listeners.emit('second-start', args, folder).length === 0) this.#unheard.push([args, folder]);
    });
  }

  /** Resolves when the browser has started, and fails when it has ended. */
  async watchWindows(): Promise<void> {
    const browser = this.#browser;
    const watch = { flatten: true, autoAttach: true, waitForDebuggerOnStart: true };
    // With the answer, everything has been read that the host before was still told.
    await browser.send('Browser.getVersion');
    // Off first: the browser names each window once, to whichever host.
    await browser.send('Target.setAutoAttach', { ...watch, autoAttach: false, waitForDebuggerOnStart: false });
    browser.on('Target.attachedToTarget', (event) => this.#receive(event));
    browser.on('Target.detachedFromTarget', ({ sessionId }) => this.#lose(sessionId));
    await browser.send('Target.setAutoAttach', { ...watch, filter: [{ type: 'page' }, { exclude: true }] });
    await Promise.all(
      [...Object.values(rights), ...neverGranted].map((permission) =>
        browser.send('Browser.setPermission', { permission, setting: 'denied' }),
      ),
    );
    await Promise.allSettled(this.windows.filter(({ isPageGone }) => isPageGone).map((window) => window.standIn()));
  }

  async openMainWindow(options: MainWindowOptions): Promise<PlatformWindow> {
    const { title, pageScript, minWidth = 0, minHeight = 0, show = true } = options;
    const standing = this.windows.find(({ id }) => id === this.#before.mainWindow);
    const main = standing ?? (await this.#firstWindow());
    this.mainWindow = main;
    this.#remember();
    main.leastSize = { width: minWidth, height: minHeight };
    main.prepare({ pageScript, isStanding: true });
    // The browser then says how to leave full screen, which belongs on no projector, and hands out the key for it.
    main.on('page-fullscreen', (entered) => {
      if (entered) main.session.post('Runtime.evaluate', { expression: 'navigator.keyboard.lock(["Escape"])' });
    });
    if (!standing) {
      await main.setTitle(title);
      await main.setFullScreen(false);
      await main.setBounds(centred(options, (await this.displays.primary()).workArea));
      if (!show) await main.hide();
    }
    const arrivals = this.#arrivals.filter(({ window }) => window !== main);
    this.#arrivals = [];
    // The rule knows a window's opener by then, however the browser names them.
    const isOfMain = ({ window }: Arrival) => window.memory.opened?.by === this.#before.mainWindow;
    for (const arrival of arrivals.filter(isOfMain)) this.#admit(arrival);
    for (const arrival of arrivals) if (!isOfMain(arrival)) this.#admit(arrival);
    return main;
  }

  get serviceWindow(): string | undefined {
    return this.#serviceWindow;
  }

  set serviceWindow(id) {
    this.#serviceWindow = id;
    this.#remember();
  }

  setWindowRule(rule: (request: WindowRequest) => WindowDecision): void {
    this.#rule = rule;
  }

  onChildCreated(listener: PlatformEvents['child']): Ending {
    return this.#listeners.on('child', listener);
  }

  async setPermission(right: PageRight, origin: string, granted: boolean): Promise<void> {
    const setting = granted ? 'granted' : 'denied';
    await this.#browser.send('Browser.setPermission', { permission: rights[right], setting, origin });
  }

  async clearOfflineCopies(origin: string): Promise<void> {
    const storageTypes = 'service_workers,cache_storage';
    await this.mainWindow?.session.send('Storage.clearDataForOrigin', { origin, storageTypes });
  }

  async renewSound(): Promise<void> {
    const { processInfo } = await this.#browser.send('SystemInfo.getProcessInfo');
    const own = await Promise.all(processInfo.map(async ({ id }) => ((await isSoundProcess(id)) ? [id] : [])));
    for (const id of own.flat()) process.kill(id);
  }

  onSecondStart(listener: PlatformEvents['second-start']): Ending {
    for (const start of this.#unheard.splice(0)) listener(...start);
    return this.#listeners.on('second-start', listener);
  }

  onAccelerator(listener: PlatformEvents['accelerator']): Ending {
    return this.#listeners.on('accelerator', listener);
  }

  failed(reason: string): Promise<void> {
    return new Promise((resolve) => tellKeeper({ type: 'failed', reason }, () => resolve()));
  }

  started(): void {
    tellKeeper({ type: 'started' });
  }

  ending(): void {
    tellKeeper({ type: 'ending' });
  }

  onClosed(listener: () => void): Ending {
    return this.#connection.onEnd(listener);
  }

  async quit(): Promise<void> {
    this.#browser.post('Browser.close');
    await this.#ended;
  }

  #receive({ sessionId, targetInfo, waitingForDebugger }: Protocol.Target.AttachedToTargetEvent): void {
    const window: ChromiumWindow = new ChromiumWindow(new Session(this.#connection, sessionId), targetInfo, {
      browser: this.#browser,
      memory: this.#before.windows[targetInfo.targetId] ?? { secret: randomUUID() },
      remember: () => this.#remember(),
      accelerate: (keys) => this.#listeners.emit('accelerator', keys, window),
    });
    this.windows.push(window);
    const arrival = { window, openerId: targetInfo.openerId, isHeld: waitingForDebugger };
    if (this.mainWindow) this.#admit(arrival);
    else this.#arrivals.push(arrival);
    this.#listeners.emit('arrival');
  }

  #lose(sessionId: string): void {
    const index = this.windows.findIndex(({ session }) => session.id === sessionId);
    const [window] = index < 0 ? [] : this.windows.splice(index, 1);
    if (!window) return;
    this.#remember();
    window.end();
  }

  /** The browser opens one by itself when it starts. */
  async #firstWindow(): Promise<ChromiumWindow> {
    const find = () => this.#arrivals.find(({ window, openerId }) => !(openerId ?? window.memory.opened))?.window;
    // Somebody has closed it while there was no host. What stands on the projector stays.
    if (this.windows.length > 0 && !find()) tellKeeper({ type: 'window-wanted' });
    for (;;) {
      const window = find();
      if (window) return window;
      await new Promise<void>((resolve, reject) => {
        const end = this.#listeners.on('arrival', () => resolve(end()));
        void this.#ended.then(() => reject(new Error('The browser ended before it showed a window')));
      });
    }
  }

  #admit({ window, openerId, isHeld }: Arrival): void {
    const { opened } = window.memory;
    const by = opened?.by ?? openerId;
    // A console that had to be opened anew inherits the windows of the one before.
    const isOfConsole = by !== undefined && by === this.#before.mainWindow;
    const opener = isOfConsole ? this.mainWindow : this.windows.find(({ id }) => id === by);
    const { url, frameName } = opened ?? opener?.wanted.shift() ?? { url: window.url, frameName: '' };
    const request = opener && { opener, url, frameName };
    const decision = request && this.#rule(request);
    if (!request || !decision?.allow) {
      // A window whose opener was closed meanwhile stays.
      if (opener || isHeld) window.refuse();
      return;
    }
    // To the next host, the main window has opened whatever speaks to it: a second console may close before its outputs.
    const owner = decision.pageScript ? (this.mainWindow ?? opener) : opener;
    window.remember({ opened: { by: owner.id, url, frameName } });
    window.prepare({ pageScript: decision.pageScript, isStanding: !isHeld });
    this.#listeners.emit('child', window, request);
  }

  #remember(): void {
    const windows = Object.fromEntries(this.windows.map(({ id, memory }) => [id, memory]));
    const { mainWindow, serviceWindow } = this;
    tellKeeper({ type: 'memory', memory: { mainWindow: mainWindow?.id, windows, serviceWindow } });
  }

  async #listDisplays(): Promise<readonly Display[]> {
    const [window] = this.windows;
    if (!window) throw new Error('Without a window nothing is known of the displays');
    const [{ screenInfos }, monitors] = await Promise.all([
      window.session.send('Emulation.getScreenInfos'),
      listMonitors(),
    ]);
    const displays = screenInfos
      .toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary))
      .map(({ id, left, top, width, height, availLeft, availTop, availWidth, availHeight }) => ({
        id,
        bounds: { x: left, y: top, width, height },
        workArea: { x: availLeft, y: availTop, width: availWidth, height: availHeight },
      }));
    // The browser takes a display that the desktop has split for a single one.
    const [whole] = displays;
    if (!whole || monitors.length <= displays.length) return displays;
    return monitors.map(({ name, bounds }) => ({ id: name, bounds, workArea: overlap(bounds, whole.workArea) }));
  }
}

/** The desktop puts a window's title bar above its bounds, where a panel would cover it. */
const TITLE_BAR = 36;

function centred({ width, height }: { width: number; height: number }, workArea: Bounds): Bounds {
  const area = { ...workArea, y: workArea.y + TITLE_BAR, height: workArea.height - TITLE_BAR };
  const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
  const x = area.x + Math.round((area.width - size.width) / 2);
  const y = area.y + Math.round((area.height - size.height) / 2);
  return { x, y, ...size };
}

function overlap(one: Bounds, other: Bounds): Bounds {
  const x = Math.max(one.x, other.x);
  const y = Math.max(one.y, other.y);
  const width = Math.min(one.x + one.width, other.x + other.width) - x;
  const height = Math.min(one.y + one.height, other.y + other.height) - y;
  return { x, y, width, height };
}
