import { useInsertionEffect, useRef } from 'react';
import type { SnapshotParticipant, SnapshotRegistry } from '../engine/snapshot-registry.ts';

/**
 * Lets a view take part in snapshots and project files (a hook), always with its latest callbacks. A view of a hidden
 * workspace goes on taking part.
 */
export function registerSnapshotParticipant<T>(
  registry: SnapshotRegistry | undefined,
  key: string,
  participant: SnapshotParticipant<T>,
): void {
  // biome-ignore lint/correctness/useHookAtTopLevel: a hook under the name that the whole program knows it by
  const latest = useRef(participant);
  // Other effects end while the workspace is hidden.
  // biome-ignore lint/correctness/useHookAtTopLevel: as above
  useInsertionEffect(() => {
    latest.current = participant;
  });
  // biome-ignore lint/correctness/useHookAtTopLevel: as above
  useInsertionEffect(() => {
    const { phase, optional } = latest.current;
    return registry?.register<T>(key, {
      phase,
      optional,
      prepareCapture: async () => latest.current.prepareCapture?.(),
      capture: () => latest.current.capture(),
      validate: (section) => latest.current.validate(section),
      blank: (section) => latest.current.blank?.(section) ?? section,
      restore: (section) => latest.current.restore(section),
    });
  }, [registry, key]);
}
