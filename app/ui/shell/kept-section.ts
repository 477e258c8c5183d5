import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Area } from './area.ts';
import { type SnapshotParticipant, snapshotRegistry } from './engine/snapshot-registry.ts';
import { accountStorageKey } from './stored.ts';

type KeptSection = Pick<SnapshotParticipant, 'phase' | 'optional'> & {
  readonly key: string;
  /** The section of an area in which nothing was set up. */
  readonly empty: () => unknown;
};

/** Keeps the sections of an area that can't be worked with here: what a file brought goes into the next one. */
export function keepSections(sections: readonly KeptSection[]): NonNullable<Area['start']> {
  return (shell, { storage }, engines) => {
    const registry = engines.get(snapshotRegistry);
    const endings = sections.map(({ key, phase, optional, empty }) => {
      const stored = accountStorageKey(`corvellan-kept-section-v1:${key}`, shell.account.email);
      return registry.register(key, {
        phase,
        optional,
        capture: () => storage.get(stored) ?? empty(),
        validate(section) {
          if (!isRecord(section)) throw new Refusal(`Invalid ${key} snapshot`);
        },
        restore: (section) => storage.set(stored, section),
      });
    });
    return () => {
      for (const end of endings) end();
    };
  };
}
