import type { Protocol } from 'devtools-protocol';
import type { WindowMemory } from './keeper-messages.ts';
import { Listeners } from './listeners.ts';
import type { Bounds, Ending, PageScript, PlatformWindow, WindowEvents, WindowRequest } from './platform.ts';
import type { Session } from './protocol.ts';
import { closeGuard, watcher, watcherWorld } from './watcher.ts';
import { Desktop } from './x11.ts';

/** The longest that a window manager may take to change a window. */
const CHANGE_MS = 1000;
const LOOK_MS = 20;

type State = NonNullable<Protocol.Browser.Bounds['windowState']>;

/** One window of Chromium, by the session of its page. */
export class ChromiumWindow implements PlatformWindow {
  readonly id: string;
  readonly secret: string;
  readonly session: Session;
  url: string;
  isDestroyed = false;
  readonly #browser: Session;
  readonly #listeners = new Listeners<WindowEvents>();
  readonly #remember: () => void;
  #memory: WindowMemory;
  #requests: Omit<WindowRequest, 'opener'>[] = [];
  #isGuarded = false;
  /** The page asks whether it may close; the browser's question follows. */
  #isClosing = false;
  /** Whoever ends or loads the page has decided: it isn't asked. */
  #isDecided = false;

  constructor(
    browser: Session,
    session: Session,
    { targetId, url }: Protocol.Target.TargetInfo,
    memory: WindowMemory,
    remember: () => void,
  ) {
    this.#browser = browser;
    this.session = session;
    this.id = targetId;
    this.url = url;
    this.secret = memory.secret;
    this.#memory = memory;
    this.#remember = remember;
    this.#watch();
  }

  get memory(): WindowMemory {
    return this.#memory;
  }

  /** Sent before the page's first script: a held page answers only later, but takes things in this order. */
  prepare(pageScript?: PageScript): void {
    const { session } = this;
    const quietly = { catch: () => {} };
    void quietly;
    session.post('Page.enable');
    session.post('Runtime.enable');
    session.post('Runtime.addBinding', { name: 'corvellanReport', executionContextName: watcherWorld });
    session.post('Page.addScriptToEvaluateOnNewDocument', {
      source: watcher,
      worldName: watcherWorld,
      runImmediately: true,
    });
    // A page may call helpers on this computer without encryption, but may not go there.
    session.post('Fetch.enable', { patterns: [{ urlPattern: 'http://*', resourceType: 'Document' }] });
    if (pageScript)
      session.post('Page.addScriptToEvaluateOnNewDocument', {
        source: `if (window === window.top) {\n${pageScript(this.secret)}\n}`,
      });
  }
}
