import { isRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import type { Area } from '../area.ts';
import { accountStorageKey, SET_ASIDE } from '../stored.ts';
import { type SnapshotParticipant, snapshotRegistry } from './snapshot-registry.ts';
import { storeWriter } from './store-writer.ts';

type KeptSection<T> = Pick<SnapshotParticipant<T>, 'phase' | 'optional' | 'blank'> & {
  readonly key: string;
  /** The section of an area in which nothing was set up. */
  readonly empty: () => T;
  /** Its own check, where there is one. */
  readonly validate?: (section: unknown) => void;
};

type Start = NonNullable<Area['start']>;

/**
 * Keeps a section of an area that can't be worked with here: what a file brought goes into the next one. The area finds
 * it under `corvellan-kept-section-v1:`, the section's key and the account.
 */
export function keepSection<T extends object>({ key, phase, optional, empty, blank, validate }: KeptSection<T>): Start {
  const check = validate ?? ((section) => refuseUnless(isRecord(section), `Invalid ${key} snapshot`));
  const isSound = (section: unknown): section is T => {
    try {
      check(section);
      return true;
    } catch {
      return false;
    }
  };
  return (shell, { storage }, engines) => {
    const stored = accountStorageKey(`corvellan-kept-section-v1:${key}`, shell.account.email);
    const writer = engines.get(storeWriter);
    const found = storage.get(stored);
    let kept = isSound(found) ? found : undefined;
    if (found !== undefined && !kept) {
      // Left there, it would refuse every snapshot and every project from now on.
      writer.setAside(stored, found);
      void writer.write(stored, empty());
      shell.say(SET_ASIDE);
    }
    return engines.get(snapshotRegistry).register<T>(key, {
      phase,
      optional,
      blank,
      capture: () => kept ?? empty(),
      validate: check,
      // A full disk is no reason to refuse a recall.
      restore(section) {
        kept = section;
        void writer.write(stored, section);
      },
    });
  };
}
