import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Area } from './area.ts';
import { type SnapshotParticipant, snapshotRegistry } from './engine/snapshot-registry.ts';
import { accountStorageKey } from './stored.ts';

type KeptSection<T> = Pick<SnapshotParticipant<T>, 'phase' | 'optional' | 'blank'> & {
  readonly key: string;
  /** The section of an area in which nothing was set up. */
  readonly empty: () => T;
};

type Start = NonNullable<Area['start']>;

/**
 * Keeps a section of an area that can't be worked with here: what a file brought goes into the next one. The area finds
 * it under `corvellan-kept-section-v1:`, the section's key and the account.
 */
export function keepSection<T extends object>({ key, phase, optional, empty, blank }: KeptSection<T>): Start {
  return (shell, { storage }, engines) => {
    const stored = accountStorageKey(`corvellan-kept-section-v1:${key}`, shell.account.email);
    return engines.get(snapshotRegistry).register<T>(key, {
      phase,
      optional,
      blank,
      capture: () => (storage.get(stored) as T | undefined) ?? empty(),
      validate(section) {
        if (!isRecord(section)) throw new Refusal(`Invalid ${key} snapshot`);
      },
      restore: (section) => storage.set(stored, section),
    });
  };
}
