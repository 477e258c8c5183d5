import { ORIGIN } from '../origin/asset-router.ts';
import type { PageScript } from '../platform/platform.ts';

/** The bridge for consoles, and the reduced one for outputs. */
export type PageScripts = { readonly console: PageScript; readonly output: PageScript };

/** From the built script. */
export function pageScripts(code: string, stun: string): PageScripts {
  const script =
    (isConsole: boolean): PageScript =>
    (secret) =>
      `((host) => {${code}\n})(${JSON.stringify({ secret, origin: ORIGIN, isConsole, stun })});`;
  return { console: script(true), output: script(false) };
}
