import type { DesktopBridge } from '../../../shared/bridge.ts';
import { tryAgain } from '../../../shared/waiting.ts';
import { type KeyValueStore, openKeyValueStore } from './storage.ts';
import { createUnkeptStore } from './unkept-storage.ts';

const RETRY_MS = 1000;

/** A browser may keep nothing for anybody: there is no work that could seem lost. */
const keepsNothing = (problem: unknown): boolean =>
  !('indexedDB' in globalThis) || (problem instanceof DOMException && problem.name === 'SecurityError');

/**
 * The store with everybody's work. It can't be opened on a full disk, and an empty one in its place would put the
 * beginner's psalm on Program: so it is waited for. `isWaiting` hears once that it takes longer.
 */
export async function openConsoleStorage(
  bridge: Pick<DesktopBridge, 'makeRoom'> | undefined,
  isWaiting: () => void,
): Promise<KeyValueStore> {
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
