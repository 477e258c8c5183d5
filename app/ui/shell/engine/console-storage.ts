import type { DesktopBridge } from '../../../shared/bridge.ts';
import { refusalCodeOf } from '../../../shared/refusal.ts';
import { tryAgain } from '../../../shared/waiting.ts';
import { type KeyValueStore, openKeyValueStore } from './storage.ts';
import { createUnkeptStore } from './unkept-storage.ts';

type Host = Pick<DesktopBridge, 'makeRoom' | 'restoredWorkspace'>;

const RETRY_MS = 1000;
/** Stands in the store until all of a restored backup does. */
const RESTORING = 'corvellan-restoring';

/** A browser may keep nothing for anybody: there is no work that could seem lost. */
const keepsNothing = (problem: unknown): boolean =>
  !('indexedDB' in globalThis) || (problem instanceof DOMException && problem.name === 'SecurityError');

/**
 * The store with everybody's work. It can't be opened on a full disk, and an empty one in its place would put the
 * beginner's psalm on Program: so it is waited for. `isWaiting` hears once that it takes longer.
 */
export async function openConsoleStorage(bridge: Host | undefined, isWaiting: () => void): Promise<KeyValueStore> {
  const store = await openStore(bridge, isWaiting);
  const isNew = store.keys().length === 0 || store.get(RESTORING) !== undefined;
  if (bridge && isNew) await takeRestored(store, bridge, isWaiting).catch(console.error);
  return store;
}

/**
 * The first start on a folder that a backup was read back into goes on with the work of that backup. When it breaks off
 * halfway, the next one takes in all of it.
 */
async function takeRestored(store: KeyValueStore, bridge: Host, isWaiting: () => void): Promise<void> {
  const isHostGone = (problem: unknown) => refusalCodeOf(problem) === 'host-gone';
  const restored = await tryAgain({ restMs: RETRY_MS }, () => bridge.restoredWorkspace(), isHostGone);
  if (!restored) return;
  const takeIn = async () => {
    await store.set(RESTORING, true);
    await Promise.all(Object.entries(restored).map(([key, value]) => store.set(key, value)));
    await store.delete(RESTORING);
  };
  await tryAgain({ restMs: RETRY_MS }, takeIn, (problem) => {
    const isDiskFull = problem instanceof DOMException;
    if (isDiskFull) isWaiting();
    return isDiskFull;
  });
}

async function openStore(bridge: Host | undefined, isWaiting: () => void): Promise<KeyValueStore> {
  try {
    return await openKeyValueStore();
  } catch (problem) {
    if (keepsNothing(problem)) return createUnkeptStore();
    console.error(problem);
  }
  await bridge?.makeRoom().catch(console.error);
  const open = () => openKeyValueStore();
  return open().catch(() => {
    isWaiting();
    return tryAgain({ restMs: RETRY_MS }, open);
  });
}
