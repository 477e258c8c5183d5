/*
 * Connects an AccountSession to this browser window: its address, an interval timer, the stores
 * that hold pairings and the check for work in progress. The one OutputPages made here serves
 * every isInUse call of that session.
 */
import { clearAllPairingSessions } from '../../lighting/model/pairing.ts';
import { OutputPages } from '../../outputs/engine/output-pages.ts';
import type { Services } from '../../shell/services.ts';
import { AccountSession } from './account-session.ts';
import { isServiceRunning } from './running-service.ts';

/** The session of this browser window, with its address, its clock and its stores. */
export function openAccountSession({ fetch, storage }: Services): AccountSession {
  const outputs = new OutputPages();
  return new AccountSession({
    fetch,
    storage,
    address: {
      read: () => new URL(window.location.href),
      replace: (url) => window.history.replaceState(null, '', url),
    },
    every(ms, run) {
      const timer = setInterval(run, ms);
      return () => clearInterval(timer);
    },
    // The check in memory comes first, so the output pages are opened only when no production in
    // this window is at work.
    isInUse: async () => isServiceRunning() || (await outputs.open()).size > 0,
    forgetPairings() {
      // The stores are cleared side by side without waiting, and a rejected clearing is dropped,
      // so trouble in one store doesn't keep the other from being cleared.
      for (const store of [storage, thisTab]) clearAllPairingSessions(store).catch(() => {});
    },
  });
}

const thisTab = {
  keys: () => Object.keys(sessionStorage),
  delete: async (key: string) => sessionStorage.removeItem(key),
};
