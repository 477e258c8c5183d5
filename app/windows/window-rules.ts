import { ORIGIN } from '../origin/asset-router.ts';
import type { PageScript, Platform, PlatformWindow, WindowRequest } from '../platform/platform.ts';
import { outputKey } from '../shared/output-windows.ts';
import { windowKind } from '../shared/window-rule.ts';

const EFFECT = /^corvellan-audio-fx-[\w-]+$/;

/** The windows that the console opened, by what they may do. */
export class ChildWindows {
  /** Outputs: they may read the pictures of web links and cameras. */
  readonly outputs = new Set<PlatformWindow>();
  /** Audio effects by window name: an effect's own editor docks into its window. */
  readonly effects = new Map<string, PlatformWindow>();

  add(window: PlatformWindow, { url, frameName }: Pick<WindowRequest, 'url' | 'frameName'>): void {
    if (outputKey(parse(url), ORIGIN)) {
      this.outputs.add(window);
      window.on('closed', () => this.outputs.delete(window));
    }
    if (EFFECT.test(frameName)) {
      this.effects.set(frameName, window);
      window.on('closed', () => {
        if (this.effects.get(frameName) === window) this.effects.delete(frameName);
      });
    }
  }
}

/** Sets what each window may open. Where windows may go, https only, the platform sees to itself. */
export function secureWindows(platform: Platform, outputScript: PageScript): void {
  platform.setWindowRule(({ opener, url, frameName }) => {
    const fromConsole = opener === platform.mainWindow;
    const kind = windowKind({ address: parse(url), frameName, fromConsole }, ORIGIN);
    if (!kind) return { allow: false };
    return kind === 'output' ? { allow: true, pageScript: outputScript } : { allow: true };
  });
}

/** A readable address, else nothing. */
export function parse(url: string): URL | null {
  return URL.canParse(url) ? new URL(url) : null;
}
