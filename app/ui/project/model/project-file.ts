import { isText } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import {
  type GlobalSnapshot,
  isName,
  isTime,
  LONGEST_SNAPSHOT,
  refuseLongSnapshot,
  validateGlobalSnapshot,
} from '../../shell/model/global-snapshot.ts';
import { withListsOf } from '../../shell/model/list-name.ts';
import { normalizeOwner, projectSnapshotOwner } from '../../shell/model/owner.ts';

export const PROJECT_EXTENSION = '.corvellan-project';
export const LONGEST_PROJECT = 128 * 1024 * 1024;

const MOST_SNAPSHOTS = 2000;

/**
 * An account's whole workspace with its snapshot library, as one document. In a file, the parts that its snapshots name
 * stand at its end.
 */
export type ProjectFile = {
  readonly format: 'corvellan-project';
  readonly version: 1;
  readonly id: string;
  readonly owner: string;
  readonly name: string;
  /** ISO 8601. */
  readonly createdAt: string;
  readonly savedAt: string;
  readonly workspace: GlobalSnapshot;
  /** Each owned by the account's project, not by the account. */
  readonly snapshots: readonly GlobalSnapshot[];
};

export function validateProjectFile(document: unknown, owner: string): asserts document is ProjectFile {
  const project = asRecord(document);
  const { format, version, id, name, savedAt, createdAt, workspace, snapshots } = project;
  const sound =
    format === 'corvellan-project' &&
    version === 1 &&
    isText(id) &&
    /^project-[a-z0-9-]+$/i.test(id) &&
    project.owner === normalizeOwner(owner) &&
    isName(name) &&
    isTime(savedAt) &&
    isTime(createdAt) &&
    Array.isArray(snapshots) &&
    snapshots.length <= MOST_SNAPSHOTS;
  if (!sound) throw new Refusal('Invalid project or different account');

  validateGlobalSnapshot(workspace, owner);
  const known = new Set<string>();
  for (const snapshot of snapshots) {
    validateGlobalSnapshot(snapshot, projectSnapshotOwner(owner, id));
    if (known.has(snapshot.id)) throw new Refusal('Duplicate project snapshot');
    known.add(snapshot.id);
  }
}

/** `length`: of the file. `partsLength`: of what the snapshot names in it. */
export function refuseLongProject(
  { workspace, snapshots }: ProjectFile,
  length: number,
  partsLength: (snapshot: GlobalSnapshot) => number,
): void {
  // No snapshot is longer than the whole project: hardly ever must one be measured.
  if (length > LONGEST_SNAPSHOT) {
    for (const snapshot of [workspace, ...snapshots]) refuseLongSnapshot(snapshot, partsLength(snapshot));
  }
  if (length > LONGEST_PROJECT) throw new Refusal('Project exceeds 128 MB');
}

/** Reads a project for the signed-in account, whoever saved it. */
export function parseProjectFile(text: string, email: string): ProjectFile {
  if (text.length > LONGEST_PROJECT) throw new Refusal('Project exceeds 128 MB');
  const { parts, ...named } = asRecord(parse(text));
  const document = withListsOf(parts, named);
  const { owner } = asRecord(document);
  validateProjectFile(document, isText(owner) ? owner : '');
  return ownedBy(document, email);
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Refusal('This is not a valid Corvellan project file');
  }
}

function ownedBy(project: ProjectFile, email: string): ProjectFile {
  const owner = normalizeOwner(email);
  const snapshotOwner = projectSnapshotOwner(email, project.id);
  // Whole by now, they name no parts any more.
  const of = (owner: string, { parts: _, ...snapshot }: GlobalSnapshot): GlobalSnapshot => ({ ...snapshot, owner });
  const owned = {
    ...project,
    owner,
    workspace: of(owner, project.workspace),
    snapshots: project.snapshots.map((snapshot) => of(snapshotOwner, snapshot)),
  };
  validateProjectFile(owned, email);
  return owned;
}
