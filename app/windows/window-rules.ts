import { ORIGIN } from '../origin/asset-router.ts';
import type { Platform, PlatformWindow, WindowRequest } from '../platform/platform.ts';
import { type WindowKind, windowKind } from '../shared/window-rule.ts';
import type { PageScripts } from './page-scripts.ts';

const EFFECT = /^corvellan-audio-fx-[\w-]+$/;

/** The windows of the program, by what they may do. */
export class KnownWindows {
  /** Outputs: they may read the pictures of web links and cameras. */
  readonly outputs = new Set<PlatformWindow>();
  /** Audio effects by window name: an effect's own editor docks into its window. */
  readonly effects = new Map<string, PlatformWindow>();
  readonly #platform: Pick<Platform, 'mainWindow'>;
  readonly #floatingConsoles = new Set<PlatformWindow>();

  constructor(platform: Pick<Platform, 'mainWindow'>) {
    this.#platform = platform;
  }

  /** The main window, and one that it opened to have the console there too: either may run the service. */
  isConsole(window: PlatformWindow): boolean {
    return window === this.#platform.mainWindow || this.#floatingConsoles.has(window);
  }

  /** What a new window is. Nothing: it is denied. */
  kindOf({ opener, url, frameName }: WindowRequest): WindowKind | undefined {
    return windowKind({ address: parse(url), frameName, fromConsole: this.isConsole(opener) }, ORIGIN);
  }

  /** Gives what the window is. */
  add(window: PlatformWindow, request: WindowRequest): WindowKind | undefined {
    const kind = this.kindOf(request);
    if (kind === 'output') keepWhileOpen(this.outputs, window);
    if (kind === 'console') keepWhileOpen(this.#floatingConsoles, window);
    const { frameName } = request;
    if (kind === 'tool' && EFFECT.test(frameName)) {
      this.effects.set(frameName, window);
      window.on('closed', () => {
        if (this.effects.get(frameName) === window) this.effects.delete(frameName);
      });
    }
    return kind;
  }
}

function keepWhileOpen(windows: Set<PlatformWindow>, window: PlatformWindow): void {
  windows.add(window);
  window.on('closed', () => windows.delete(window));
}

/** Sets what each window may open. Where windows may go, https only, the platform sees to itself. */
export function secureWindows(platform: Platform, known: KnownWindows, scripts: PageScripts): void {
  platform.setWindowRule((request) => {
    const kind = known.kindOf(request);
    if (!kind) return { allow: false };
    return kind === 'output' || kind === 'console' ? { allow: true, pageScript: scripts[kind] } : { allow: true };
  });
}

/** A readable address, else nothing. */
export function parse(url: string): URL | null {
  return URL.canParse(url) ? new URL(url) : null;
}
