import { isText } from '../../../shared/check.ts';
import { asRecord, isRecord, type Loose } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { normalizeOwner } from './owner.ts';

/** The whole setup of one account at one moment, a section for each area that takes part. */
export type GlobalSnapshot = {
  readonly version: 1;
  readonly id: string;
  readonly owner: string;
  readonly name: string;
  /** ISO 8601. */
  readonly savedAt: string;
  /** Kept when the snapshot is saved anew; absent in old ones. */
  readonly createdAt?: string;
  readonly sections: Loose;
};

/** What a list of snapshots shows. */
export type SnapshotMetadata = Omit<GlobalSnapshot, 'sections'>;

export const LONGEST_NAME = 120;
const MOST_LEVELS = 80;
/** In characters of its JSON text. */
export const LONGEST_SNAPSHOT = 64 * 1024 * 1024;

export const isName = (value: unknown): value is string =>
  isText(value) && value.trim() !== '' && value.length <= LONGEST_NAME;

export const isTime = (value: unknown): value is string => isText(value) && !Number.isNaN(Date.parse(value));

/** Fails with a sentence for the operator unless the value is a snapshot of this account. */
export function validateGlobalSnapshot(value: unknown, owner: string): asserts value is GlobalSnapshot {
  const { version, id, owner: ownedBy, name, savedAt, sections } = asRecord(value);
  const sound =
    version === 1 &&
    ownedBy === normalizeOwner(owner) &&
    isText(id) &&
    /^snapshot-[a-z0-9-]+$/i.test(id) &&
    isName(name) &&
    isTime(savedAt) &&
    isRecord(sections) &&
    Object.keys(sections).length > 0;
  if (!sound) throw new Refusal('Invalid global snapshot or different account');
  checkSnapshotDepth(value);
}

/** For what is about to be stored. Apart from the other checks, since the whole setup is written out to be measured. */
export function refuseLongSnapshot(snapshot: GlobalSnapshot): void {
  if (JSON.stringify(snapshot).length > LONGEST_SNAPSHOT) throw new Refusal('Global snapshot exceeds 64 MB');
}

/** Refuses what couldn't be walked through safely later, or wouldn't survive a file. */
export function checkSnapshotDepth(value: unknown, depth = 0): void {
  if (depth > MOST_LEVELS) throw new Refusal('Snapshot structure is too deep');
  if (typeof value === 'number' && !Number.isFinite(value)) {
    throw new Refusal('Snapshot contains an invalid numeric setting');
  }
  if (typeof value !== 'object' || value === null) return;
  for (const part of Object.values(value)) checkSnapshotDepth(part, depth + 1);
}

/** Fails unless the value has every key of the template, of the same kind. Whatever else it has is let through. */
export function validateShapeAgainstTemplate(value: unknown, template: unknown, path = 'settings'): void {
  if (template === null || template === undefined) return;
  if (!isSameKind(value, template)) throw new Refusal(`Invalid ${path}`);
  if (Array.isArray(value) && Array.isArray(template)) {
    if (template.length > 0) for (const item of value) validateShapeAgainstTemplate(item, template[0], path);
  } else if (isRecord(value) && isRecord(template)) {
    for (const [key, part] of Object.entries(template)) {
      validateShapeAgainstTemplate(value[key], part, `${path}.${key}`);
    }
  }
}

function isSameKind(value: unknown, template: unknown): boolean {
  if (Array.isArray(template)) return Array.isArray(value);
  if (isRecord(template)) return isRecord(value);
  return typeof value === typeof template && (typeof value !== 'number' || Number.isFinite(value));
}
