import { outputKey } from '../../../shared/output-windows.ts';
import { clearAllPairingSessions } from '../../fixtures/model/pairing-sessions.ts';
import type { Services } from '../services.ts';
import { AccountSession } from './account-session.ts';

/** The session of this browser window, with its address, its clock and its stores. */
export function openAccountSession({ fetch, storage }: Services): AccountSession {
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
    outputOpen,
    forgetPairings() {
      for (const store of [storage, thisTab]) clearAllPairingSessions(store).catch(() => {});
    },
  });
}

const thisTab = {
  keys: () => Object.keys(sessionStorage),
  delete: async (key: string) => sessionStorage.removeItem(key),
};

/** Every output page holds a lock named after its address. A page of the local network without https has no locks. */
async function outputOpen(): Promise<boolean> {
  if (!window.isSecureContext) return false;
  const { held = [] } = await navigator.locks.query();
  return held.some(({ name = '' }) => URL.canParse(name) && outputKey(new URL(name), window.location.origin));
}
