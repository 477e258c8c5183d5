import { expect, test } from 'vitest';
import { checkSnapshotDepth, validateShapeAgainstTemplate } from '../../shell/model/global-snapshot.ts';
import { type ProjectFile, parseProjectFile } from './project-file.ts';

const savedAt = '2026-01-04T08:00:00.000Z';
const snapshot = (id: string, owner: string) => ({
  version: 1 as const,
  id: `snapshot-${id}`,
  owner,
  name: 'Opening',
  savedAt,
  sections: { workspace: {} },
});
const project: ProjectFile = {
  format: 'corvellan-project',
  version: 1,
  id: 'project-1',
  owner: 'ruth@church.test',
  name: 'Sunday',
  createdAt: savedAt,
  savedAt,
  workspace: snapshot('a', 'ruth@church.test'),
  snapshots: [snapshot('b', 'ruth@church.test::project::project-1')],
};

test('a project of another account opens as one of this account', () => {
  const opened = parseProjectFile(JSON.stringify(project), ' Noah@Church.test');
  expect(opened).toMatchObject({ id: 'project-1', name: 'Sunday', owner: 'noah@church.test' });
  expect(opened.workspace.owner).toBe('noah@church.test');
  expect(opened.snapshots[0]?.owner).toBe('noah@church.test::project::project-1');
});

test.each<[string, unknown, string]>([
  ['is no project', { ...project, format: 'song' }, 'Invalid project or different account'],
  ['names its owner loosely', { ...project, owner: 'Ruth@church.test' }, 'Invalid project or different account'],
  ['has no owner', { ...project, owner: undefined }, 'Invalid project or different account'],
  [
    'mixes accounts',
    { ...project, workspace: snapshot('a', 'noah@church.test') },
    'Invalid global snapshot or different account',
  ],
  [
    'holds a snapshot that belongs to the account alone',
    { ...project, snapshots: [snapshot('b', 'ruth@church.test')] },
    'Invalid global snapshot or different account',
  ],
  [
    'holds a snapshot twice',
    { ...project, snapshots: [...project.snapshots, ...project.snapshots] },
    'Duplicate project snapshot',
  ],
])('a file that %s is refused', (_, document, refusal) => {
  expect(() => parseProjectFile(JSON.stringify(document), 'ruth@church.test')).toThrow(refusal);
});

test('text that is no document is refused in words', () => {
  expect(() => parseProjectFile('{"format"', 'ruth@church.test')).toThrow('This is not a valid Corvellan project file');
});

test('nesting ends at 80 levels', () => {
  const nested = (levels: number): unknown => (levels === 0 ? Number.NaN : [nested(levels - 1)]);
  expect(() => checkSnapshotDepth(nested(80))).toThrow('Snapshot contains an invalid numeric setting');
  expect(() => checkSnapshotDepth(nested(81))).toThrow('Snapshot structure is too deep');
});

test.each<[string, unknown, string | undefined]>([
  ['more than was asked', { fader: 1, eq: [{ gain: 0, q: 1 }], note: '' }, undefined],
  ['an empty list', { fader: 1, eq: [] }, undefined],
  ['a missing number', { eq: [] }, 'Invalid master.fader'],
  ['no finite number', { fader: Number.POSITIVE_INFINITY, eq: [] }, 'Invalid master.fader'],
  ['a bad list element', { fader: 1, eq: [{ gain: '0' }] }, 'Invalid master.eq.gain'],
  ['a list for a record', [], 'Invalid master'],
])('a template against %s', (_, value, refusal) => {
  const compare = () => validateShapeAgainstTemplate(value, { fader: 0, eq: [{ gain: 0 }] }, 'master');
  if (refusal) expect(compare).toThrow(refusal);
  else expect(compare).not.toThrow();
});
