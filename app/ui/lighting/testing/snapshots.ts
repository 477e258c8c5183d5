import { type SnapshotRegistry, snapshotRegistry } from '../../shell/engine/snapshot-registry.ts';
import type { Engines } from '../../shell/engines.ts';

export const otherSections = ['workspace', 'smart-lighting', 'screens', 'guests', 'audio-output'];

/** The snapshots of a production that has lights alone: what other areas must give is empty. */
export function snapshotsOfLights(
  engines: Engines,
  missing = [...otherSections, 'lighting-playback'],
): SnapshotRegistry {
  const registry = engines.get(snapshotRegistry);
  for (const key of missing) registry.register(key, { capture: () => ({}), validate: () => {}, restore: () => {} });
  return registry;
}
