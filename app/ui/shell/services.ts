import type { DesktopBridge } from '../../shared/bridge.ts';
import type { KeyValueStore } from './storage.ts';

/** What every area's work may use of the world. Handed in, so that tests hand in their own. */
export type Services = {
  readonly storage: KeyValueStore;
  /** Absent in a plain browser. */
  readonly bridge: DesktopBridge | undefined;
  readonly fetch: typeof fetch;
};
