import { isAnything, isRecordOf, isRecordWithEach, isText } from '../../../shared/check.ts';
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
  /** What an area's own check refused when the snapshot was made, and why. A later version may be able to read it. */
  readonly refused?: Readonly<Record<string, RefusedSection>>;
  /** In the store and in files: the SHA-256 of each part that stands apart, because others share it. */
  readonly parts?: readonly string[];
};

/** Without a value when the area had none to give. */
export type RefusedSection = { readonly refusal: string; readonly section?: unknown };

/** What a list of snapshots shows. */
export type SnapshotMetadata = Omit<GlobalSnapshot, 'sections'>;

export const LONGEST_NAME = 120;
const MOST_LEVELS = 80;
/** In characters of its JSON text. */
export const LONGEST_SNAPSHOT = 64 * 1024 * 1024;

export const isName = (value: unknown): value is string =>
  isText(value) && value.trim() !== '' && value.length <= LONGEST_NAME;

export const isTime = (value: unknown): value is string => isText(value) && !Number.isNaN(Date.parse(value));

const isRefused = isRecordWithEach(isRecordOf<RefusedSection>({ refusal: isText, section: isAnything }));

/** For the operator: which areas stand apart from the snapshot, and why. */
export const refusedWarnings = (refused: GlobalSnapshot['refused'] = {}): readonly string[] =>
  Object.entries(refused).map(([key, { refusal }]) => `Without ${key.replace(/[-:]/g, ' ')}: ${refusal}`);

/** Fails with a sentence for the operator unless the value is a snapshot of this account. */
export function validateGlobalSnapshot(value: unknown, owner: string): asserts value is GlobalSnapshot {
  const { version, id, owner: ownedBy, name, savedAt, sections, refused } = asRecord(value);
  const sound =
    version === 1 &&
    ownedBy === normalizeOwner(owner) &&
    isText(id) &&
    /^snapshot-[a-z0-9-]+$/i.test(id) &&
    isName(name) &&
    isTime(savedAt) &&
    isRecord(sections) &&
    Object.keys(sections).length > 0 &&
    (refused === undefined || isRefused(refused));
  if (!sound) throw new Refusal('Invalid global snapshot or different account');
  checkSnapshotDepth(value);
}

/**
 * For what is about to be stored. Apart from the other checks, since the whole setup is written out to be measured.
 * `partsLength`: of what stands apart.
 */
export function refuseLongSnapshot(snapshot: GlobalSnapshot, partsLength = 0): void {
  if (JSON.stringify(snapshot).length + partsLength > LONGEST_SNAPSHOT) {
    throw new Refusal('Global snapshot exceeds 64 MB');
  }
}

/** The table of a LUT has near a million. Apart from the rest, the loop is soon compiled, and leaves no garbage. */
function areNumbers(list: readonly unknown[]): boolean {
  for (let at = 0; at < list.length; at += 1) if (!Number.isFinite(list[at])) return false;
  return true;
}

/** How many levels lie below each list that was found sound. Lists are never changed in place. */
const soundLists = new WeakMap<object, number>();

/** Refuses what couldn't be walked through safely later, or wouldn't survive a file. Gives the levels below the value. */
export function checkSnapshotDepth(value: unknown, depth = 0): number {
  if (depth > MOST_LEVELS) throw new Refusal('Snapshot structure is too deep');
  if (typeof value === 'number' && !Number.isFinite(value)) {
    throw new Refusal('Snapshot contains an invalid numeric setting');
  }
  if (typeof value !== 'object' || value === null) return 0;
  const isList = Array.isArray(value);
  const known = soundLists.get(value);
  if (known !== undefined && depth + known <= MOST_LEVELS) return known;
  let levels = 0;
  if (isList && depth < MOST_LEVELS && areNumbers(value)) levels = Math.min(1, value.length);
  else for (const part of Object.values(value)) levels = Math.max(levels, 1 + checkSnapshotDepth(part, depth + 1));
  if (isList) soundLists.set(value, levels);
  return levels;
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
