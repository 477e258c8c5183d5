import { randomInt } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { until, within } from '../shared/waiting.ts';
import type { WindowMemory } from './keeper-messages.ts';
import { Listeners } from './listeners.ts';
import type { Bounds, EditCommand, Ending, PageScript, PlatformWindow, WindowEvents, ZoomStep } from './platform.ts';
import type { Session } from './protocol.ts';
import { blank } from './switches.ts';
import { closeGuard, type Report, repairs, watcher, watcherWorld } from './watcher.ts';
import { canFindWindows, findWindow, mapWindow, moveWindow, unmapWindow } from './x11.ts';

/** The longest that a desktop may take to change a window. */
const CHANGE_MS = 1000;
/** A busy computer tells the desktop late of a new title. A window that isn't found can only be minimised, not hidden. */
const TITLE_MS = 15_000;
/** Those that move a window in full screen do so at once. */
const SLIDE_MS = 500;
const LOOK_MS = 20;
/** A page whose process has ended answers no question. */
const ANSWER_MS = 5000;
/** A computer that joins a network gets one address after the other. */
const NETWORK = { restMs: 250, forMs: 60_000 };
/** Before a page is loaded again that nobody waits for. */
const REST_MS = 1000;

const CONTROL = 2;
const zoomKeys = { in: ['=', 'Equal', 187], out: ['-', 'Minus', 189], reset: ['0', 'Digit0', 48] } as const;

type WindowState = NonNullable<Protocol.Browser.Bounds['windowState']>;
type Look = { readonly place: Bounds; readonly state: WindowState };
type Size = { readonly width: number; readonly height: number };

export type Surroundings = {
  readonly browser: Session;
  /** What the host before knew of this window. */
  readonly memory: WindowMemory;
  /** The memory has changed. */
  remember(): void;
  /** Keys of the program's menus were pressed. */
  accelerate(keys: string): void;
};

/** One window of Chromium, by the session of its page. */
export class ChromiumWindow implements PlatformWindow {
  readonly id: string;
  readonly session: Session;
  url: string;
  isDestroyed = false;
  isPageGone = false;
  isAsking = false;
  /** What the page asks `window.open` for, until the new windows come. */
  readonly wanted: { readonly url: string; readonly frameName: string }[] = [];
  leastSize: Size = { width: 0, height: 0 };
  readonly #surroundings: Surroundings;
  readonly #listeners = new Listeners<WindowEvents>();
  #memory: WindowMemory;
  /** A new window is white until its page is there: before that it mustn't go anywhere, such as to the projector. */
  #painted: Promise<void> = Promise.resolve();
  /** By an element of its page. */
  #isFilled = false;
  /** Whether the desktop moves it while it is in full screen; nothing until that was tried. */
  #slides: boolean | undefined;
  #isGuarded = false;
  #handle: number | undefined;
  #search: Promise<number | undefined> | undefined;
  /** Each page that comes has another. */
  #documentId = '';
  /** It shows a page of ours, which nobody there can load again. */
  #isOwn = false;
  /** With every part that its document names, and all of the document itself. */
  #isWhole = true;
  #isComing = false;
  /** The newest call of `load` that hasn't ended. */
  #load: symbol | undefined;
  #isEnding = false;
  /** The page itself is about to go elsewhere: what the browser then asks isn't about closing. */
  #isLeaving = false;

  constructor(session: Session, { targetId, url }: Protocol.Target.TargetInfo, surroundings: Surroundings) {
    this.id = targetId;
    this.session = session;
    this.url = url;
    this.#surroundings = surroundings;
    this.#memory = surroundings.memory;
    this.#watchPage();
  }

  get secret(): string {
    return this.#memory.secret;
  }

  get memory(): WindowMemory {
    return this.#memory;
  }

  get isAwake(): boolean {
    return this.#memory.isAwake === true;
  }

  /** Everything here is on its way before the page's first script runs. */
  prepare({ pageScript, isStanding }: { readonly pageScript?: PageScript; readonly isStanding: boolean }): void {
    const { session } = this;
    this.#equip(session, isStanding);
    if (pageScript) {
      this.#isOwn = true;
      const source = `if (window === window.top) {\n${pageScript(this.secret)}\n}`;
      session.post('Page.addScriptToEvaluateOnNewDocument', { source });
    }
    if (!isStanding) this.#painted = Promise.race([this.#loaded(), wait(CHANGE_MS)]);
    session.post('Runtime.runIfWaitingForDebugger');
  }

  /** A page that has ended takes no scripts. This gives its window a process again, and leaves it to be loaded. */
  async standIn(): Promise<void> {
    const { url, session } = this;
    await session.send('Page.navigate', { url: blank });
    await Promise.all([session.send('Page.enable'), session.send('Runtime.enable')]);
    this.url = url;
    this.isPageGone = true;
  }

  /** Ends a new window before anything loads in it. */
  refuse(): void {
    this.session.post('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
    // Whoever called for it is held back with it.
    this.session.post('Runtime.runIfWaitingForDebugger');
    void this.destroy();
  }

  remember(change: Partial<WindowMemory>): void {
    this.#memory = { ...this.#memory, ...change };
    this.#surroundings.remember();
  }

  /** The browser has taken the window away. */
  end(): void {
    this.isDestroyed = true;
    this.session.close();
    this.#listeners.emit('closed');
  }

  async load(url: string): Promise<void> {
    const load = Symbol(url);
    this.#load = load;
    try {
      const hasArrived = await until(NETWORK, () => this.#load !== load || this.#arrives(url));
      if (!hasArrived) throw new Error(`${url} can't be loaded: parts of it get lost`);
      // Nobody goes back to what stood there before. It would break off what a newer call has begun.
      if (this.#load === load) await this.session.send('Page.resetNavigationHistory');
    } finally {
      if (this.#load === load) this.#load = undefined;
    }
  }

  endPage(): void {
    // It has no answer: whoever would give one has ended.
    this.session.post('Page.crash');
  }

  async show(): Promise<void> {
    await this.showInactive();
    await this.focus();
  }

  async showInactive(): Promise<void> {
    const { hidden } = this.#memory;
    if (hidden === undefined) {
      if ((await this.#look()).state === 'minimized') await this.#change({ windowState: 'normal' });
      return;
    }
    this.remember({ hidden: undefined });
    await mapWindow(hidden);
  }

  async hide(): Promise<void> {
    if (this.#memory.hidden !== undefined) return;
    const number = await this.nativeHandle();
    if (number !== undefined && (await unmapWindow(number))) this.remember({ hidden: number });
    // Its page stops painting, but nothing else takes it out of the way.
    else await this.#change({ windowState: 'minimized' });
    this.#listeners.emit('hide');
  }

  async focus(): Promise<void> {
    await this.session.send('Page.bringToFront');
  }

  async setAwake(enabled: boolean): Promise<void> {
    this.remember({ isAwake: enabled });
    await this.session.send('Emulation.setFocusEmulationEnabled', { enabled });
  }

  async close(): Promise<void> {
    if (!this.#isRefused()) await this.destroy();
  }

  async destroy(): Promise<void> {
    if (this.isDestroyed) return;
    this.#isEnding = true;
    const closed = new Promise<void>((resolve) => this.on('closed', resolve));
    this.#surroundings.browser.post('Target.closeTarget', { targetId: this.id });
    await closed;
  }

  async setTitle(title: string): Promise<void> {
    await this.evaluate(`void (document.title = ${JSON.stringify(title)})`);
  }

  async bounds(): Promise<Bounds> {
    return (await this.#look()).place;
  }

  async normalBounds(): Promise<Bounds> {
    const { place } = await this.#look();
    return this.#memory.place ?? place;
  }

  async setBounds(bounds: Bounds): Promise<void> {
    const { x: left, y: top, width, height } = bounds;
    await this.#change({ left, top, width, height });
    await this.#until(({ place }) => isNear(place, bounds));
  }

  async isMaximized(): Promise<boolean> {
    return (await this.#look()).state === 'maximized';
  }

  async maximize(): Promise<void> {
    await this.#setState('maximized');
  }

  async unmaximize(): Promise<void> {
    if (await this.isMaximized()) await this.#setState('normal');
  }

  async isFullScreen(): Promise<boolean> {
    return (await this.#look()).state === 'fullscreen';
  }

  async setFullScreen(value: boolean): Promise<void> {
    if (value !== (await this.isFullScreen())) await this.#setState(value ? 'fullscreen' : 'normal');
  }

  async moveFullScreen(bounds: Bounds): Promise<boolean> {
    if (this.#handle === undefined || this.#slides === false) return false;
    await moveWindow(this.#handle, bounds);
    const hasMoved = ({ place }: Look) => isNear({ ...bounds, x: place.x, y: place.y }, bounds);
    const isThere = await until({ restMs: LOOK_MS, forMs: SLIDE_MS }, async () => hasMoved(await this.#look()));
    if (isThere) this.remember({ place: bounds });
    // Where it did so once, a busy computer was only late.
    this.#slides ||= isThere;
    return isThere;
  }

  async leavePageFullScreen(): Promise<void> {
    if (this.#isFilled) await this.setFullScreen(false);
  }

  async evaluate<T>(expression: string, { userGesture = false } = {}): Promise<T> {
    const { result, exceptionDetails } = await this.session.send('Runtime.evaluate', {
      expression,
      userGesture,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(faultOf(exceptionDetails));
    return result.value;
  }

  async edit(command: EditCommand): Promise<void> {
    await this.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] });
  }

  /** The protocol has no word for it: the browser is given its own keys. */
  async zoom(step: ZoomStep): Promise<void> {
    const [key, code, number] = zoomKeys[step];
    const press = { key, code, modifiers: CONTROL, windowsVirtualKeyCode: number, nativeVirtualKeyCode: number };
    await this.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...press });
    await this.session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...press });
  }

  async nativeHandle(): Promise<number | undefined> {
    this.#handle ??= this.#memory.hidden;
    if (this.#handle !== undefined) return this.#handle;
    this.#search ??= this.#findOnDisplay().finally(() => {
      this.#search = undefined;
    });
    this.#handle = await this.#search;
    return this.#handle;
  }

  async capturePage(): Promise<Uint8Array> {
    const { data } = await this.session.send('Page.captureScreenshot', { format: 'png' });
    return Buffer.from(data, 'base64');
  }

  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): Ending {
    if (event === 'close') this.#guard();
    return this.#listeners.on(event, listener);
  }

  /** Waits until the page that comes next is there. */
  #loaded(): Promise<void> {
    return new Promise((resolve) => {
      const end = this.session.on('Page.loadEventFired', () => resolve(end()));
    });
  }

  /**
   * Whether the page has come whole. When the computer's network changes, as at a start before the wireless network is
   * there, the browser drops its requests, also those to this computer.
   */
  async #arrives(url: string): Promise<boolean> {
    const before = this.#documentId;
    this.#isWhole = true;
    const { errorText, loaderId } = await this.session.send('Page.navigate', { url });
    // The second: the page was about to load itself again.
    if (errorText === 'net::ERR_NETWORK_CHANGED' || errorText === 'net::ERR_ABORTED') return false;
    if (errorText) throw new Error(`${url} can't be loaded: ${errorText}`);
    if (loaderId) await until({ restMs: LOOK_MS }, () => within(ANSWER_MS, this.#hasLoadedSince(before)));
    return this.#isWhole;
  }

  /** The browser leaves a document that broke off as it is. */
  async #checkEnd(): Promise<void> {
    if (!this.#isOwn) return;
    const isBroken = async () =>
      (await this.evaluate('document.readyState').catch(() => 'gone')) === 'loading' && !this.#isComing;
    if (!(await isBroken())) return;
    // The answer may have come from the next page, which has only begun.
    await wait(REST_MS);
    if (await isBroken()) await this.#makeWhole(this.url);
  }

  async #makeWhole(url: string): Promise<void> {
    this.#isWhole = false;
    if (!this.#isOwn || this.#isDecided) return;
    const broken = this.#documentId;
    await wait(REST_MS);
    if (this.#documentId === broken && !this.#isDecided && !this.isDestroyed) await this.load(url).catch(console.error);
  }

  /** Whoever ends the page or loads another has decided: nobody is asked. */
  get #isDecided(): boolean {
    return this.#isEnding || this.#load !== undefined;
  }

  /**
   * Asked, not heard: what the browser tells of a load can be about the page before, and on a busy computer gets lost while
   * the window changes its process.
   */
  async #hasLoadedSince(before: string): Promise<boolean> {
    try {
      const { frame } = (await this.session.send('Page.getFrameTree')).frameTree;
      // A new process begins with an empty page.
      const hasCome = frame.loaderId !== before && frame.url.startsWith('http');
      return hasCome && (!this.#isWhole || (await this.evaluate('document.readyState')) === 'complete');
    } catch {
      // It goes elsewhere by itself, or has gone with its window.
      return this.isDestroyed;
    }
  }

  /** Watches a page, or a frame of it that another site has filled: that one is a page of its own to the browser. */
  #equip(session: Session, runImmediately: boolean): void {
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === 'corvellanReport') this.#hear(payload as Report);
      else if (name === 'corvellanAccelerate') this.#surroundings.accelerate(payload);
    });
    for (const name of ['corvellanReport', 'corvellanAccelerate'])
      session.post('Runtime.addBinding', { name, executionContextName: watcherWorld });
    const scripts = [{ source: watcher, worldName: watcherWorld }, { source: repairs }];
    for (const script of scripts) session.post('Page.addScriptToEvaluateOnNewDocument', { ...script, runImmediately });
    const frames = new Map<string, Session>();
    session.on('Target.attachedToTarget', ({ sessionId }) => {
      const frame = session.part(sessionId);
      frames.set(sessionId, frame);
      this.#listen(frame);
      this.#equip(frame, true);
    });
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      frames.get(sessionId)?.close();
      frames.delete(sessionId);
    });
    session.post('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'iframe' }, { exclude: true }],
    });
  }

  #listen(session: Session): void {
    session.post('Page.enable');
    session.post('Runtime.enable');
    session.on('Page.windowOpen', ({ url, windowName }) => this.wanted.push({ url, frameName: windowName }));
  }

  #watchPage(): void {
    const { session, id } = this;
    const emit = this.#listeners.emit.bind(this.#listeners);
    this.#listen(session);
    session.post('Inspector.enable');
    // A page may call helpers on this computer without encryption, but may not go there.
    session.post('Fetch.enable', { patterns: [{ urlPattern: 'http://*', resourceType: 'Document' }] });
    session.on('Page.frameRequestedNavigation', ({ frameId }) => {
      if (frameId === id) this.#isLeaving = true;
    });
    session.on('Page.frameStartedNavigating', ({ frameId, url }) => {
      if (frameId !== id) return;
      this.#isLeaving = true;
      emit('navigation', url);
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return;
      this.url = frame.url;
      this.#documentId = frame.loaderId;
      this.isPageGone = false;
      if (this.#isGuarded) this.#touch();
      // The browser's own error page.
      if (frame.unreachableUrl) void this.#makeWhole(frame.unreachableUrl);
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId !== id) return;
      this.url = url;
      emit('navigation', url);
    });
    session.on('Page.frameStartedLoading', ({ frameId }) => {
      if (frameId === id) this.#isComing = true;
    });
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId !== id) return;
      this.#isLeaving = false;
      this.#isComing = false;
      void this.#checkEnd();
    });
    session.on('Page.javascriptDialogClosed', () => {
      this.isAsking = false;
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      this.isAsking = true;
      if (type !== 'beforeunload') return;
      if (this.#isDecided) session.post('Page.handleJavaScriptDialog', { accept: true });
      else if (!this.#isLeaving) session.post('Page.handleJavaScriptDialog', { accept: !this.#isRefused() });
    });
    session.on('Fetch.requestPaused', ({ requestId, frameId }) => {
      if (frameId === id) session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      else session.post('Fetch.continueRequest', { requestId });
    });
    session.on('Inspector.targetCrashed', () => {
      this.isPageGone = true;
      this.isAsking = false;
      emit('page-gone');
    });
    session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => emit('console-error', faultOf(exceptionDetails)));
    session.on('Runtime.consoleAPICalled', ({ type, args }) => {
      if (type === 'error') emit('console-error', args.map(({ value, description }) => value ?? description).join(' '));
    });
  }

  #hear(report: Report): void {
    if (report === 'focus' || report === 'blur') this.#listeners.emit(report);
    else if (report === 'moved')
      this.#look()
        .then((look) => this.#keepLeastSize(look))
        .catch(() => {});
    else if (report === 'part lost') void this.#makeWhole(this.url);
    else if (report === 'leave full screen') this.leavePageFullScreen().catch(() => {});
    else {
      this.#isFilled = report === 'element fills window';
      this.#listeners.emit('page-fullscreen', this.#isFilled);
    }
  }

  async #keepLeastSize({ place, state }: Look): Promise<void> {
    const width = Math.max(place.width, this.leastSize.width);
    const height = Math.max(place.height, this.leastSize.height);
    if (state === 'normal' && (width > place.width || height > place.height))
      await this.setBounds({ ...place, width, height });
  }

  #isRefused(): boolean {
    return this.#listeners.emit('close').includes(false);
  }

  #guard(): void {
    if (this.#isGuarded) return;
    this.#isGuarded = true;
    const script = { source: closeGuard, worldName: watcherWorld, runImmediately: true };
    this.session.post('Page.addScriptToEvaluateOnNewDocument', script);
    this.#touch();
  }

  /** The browser asks nothing on behalf of a page that nobody has touched yet. */
  #touch(): void {
    this.session.post('Runtime.evaluate', { expression: '0', userGesture: true });
  }

  async #look(): Promise<Look> {
    const { bounds } = await this.#surroundings.browser.send('Browser.getWindowForTarget', { targetId: this.id });
    const { left = 0, top = 0, width = 0, height = 0, windowState: state = 'normal' } = bounds;
    const place = { x: left, y: top, width, height };
    const { place: known } = this.#memory;
    if (state === 'normal' && !(known && isNear(known, place, 0))) this.remember({ place });
    return { place, state };
  }

  async #change(bounds: Protocol.Browser.Bounds): Promise<void> {
    await this.#painted;
    const { browser } = this.#surroundings;
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId: this.id });
    await browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async #setState(windowState: WindowState): Promise<void> {
    // Its place is noted before the window leaves it.
    await this.#look();
    await this.#change({ windowState });
    await this.#until(({ state }) => state === windowState);
  }

  async #until(isReached: (look: Look) => boolean): Promise<void> {
    await until({ restMs: LOOK_MS, forMs: CHANGE_MS }, async () => isReached(await this.#look()));
  }

  /** The desktop knows windows by their titles: for a moment this one's ends like no other. */
  async #findOnDisplay(): Promise<number | undefined> {
    if (!(await canFindWindows())) return undefined;
    const mark = ` ${randomInt(100_000, 1_000_000)}`;
    // A page that ends or goes elsewhere meanwhile gives no answer.
    const change = (expression: string) =>
      within(
        ANSWER_MS,
        this.evaluate(`void (${expression})`).catch(() => {}),
      );
    const look = async () => {
      // Each time: a page that has just come brings a title of its own.
      await change(`document.title.endsWith('${mark}') || (document.title += '${mark}')`);
      return findWindow(mark);
    };
    try {
      return await until({ restMs: LOOK_MS, forMs: TITLE_MS }, look);
    } finally {
      await change(`document.title = document.title.replace('${mark}', '')`);
    }
  }
}

/** Desktops place windows a pixel or two off. */
function isNear(one: Bounds, other: Bounds, distance = 2): boolean {
  return (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(one[side] - other[side]) <= distance);
}

function faultOf({ text, exception }: Protocol.Runtime.ExceptionDetails): string {
  const [first = text] = String(exception?.value ?? exception?.description ?? text).split('\n');
  return first.replace(/^(Uncaught )?(Error|Refusal): /, '');
}
