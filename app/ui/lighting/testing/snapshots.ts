import { type SnapshotRegistry, snapshotRegistry } from '../../shell/engine/snapshot-registry.ts';
import type { Engines } from '../../shell/engines.ts';

/** The snapshots of a production that has lights alone: what other areas must give is empty. */
export function snapshotsOfLights(engines: Engines): SnapshotRegistry {
  const registry = engines.get(snapshotRegistry);
  for (const key of ['workspace', 'lighting-playback', 'smart-lighting', 'screens', 'guests', 'audio-output'])
    registry.register(key, { capture: () => ({}), validate: () => {}, restore: () => {} });
  return registry;
}
