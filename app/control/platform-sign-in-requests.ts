/*
 * Builds a handler that compares an address with the sign-in pages in the settings before it opens
 * it.
 */
import type { Handler } from '../bridge/bridge-server.ts';
import { settings } from '../settings.ts';
import { refuseUnless } from '../shared/refusal.ts';
import { parse } from '../windows/window-rules.ts';

/** Nothing but the sign-in page of a streaming platform reaches the system's browser. */
export function platformSignInRequests(openWithSystem: (address: string) => Promise<boolean>): Handler {
  const pages = Object.values(settings.platforms).map(({ signInAddress }) => signInAddress);
  return async (request) => {
    const address = parse(String(request))?.href ?? '';
    // The question mark ends the page's path, so `page/more?state=1` or a longer name that merely
    // begins alike does not match.
    const isSignIn = pages.some((page) => address.startsWith(`${page}?`));
    refuseUnless(isSignIn, 'Invalid sign-in address');
    refuseUnless(await openWithSystem(address), 'No browser opened. Choose one as this computer’s usual browser.');
  };
}
