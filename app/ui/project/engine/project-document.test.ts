import { expect, test } from 'vitest';
import { wholeSnapshot } from '../../shell/engine/snapshot-parts.ts';
import type { GlobalSnapshot } from '../../shell/model/global-snapshot.ts';
import type { ProjectFile } from '../model/project-file.ts';
import { projectFileOf, readProjectDocument } from './project-document.ts';

const email = 'ruth@church.test';
const savedAt = '2026-01-04T08:00:00.000Z';
const songs = (count: number) =>
  Array.from({ length: count }, (_, song) => ({
    id: `song-${song}`,
    content: `Song ${song}\n${'Amazing grace!\n'.repeat(20 + (song % 30))}`,
    note: undefined,
  }));
const table = (shade: number) => Array.from({ length: 33 ** 3 * 3 }, (_, index) => shade + index / 1000);

/** The tables lie within a list of layers, which alone is short. */
const snapshot = (id: string, owner: string, count: number, shade: number): GlobalSnapshot => ({
  version: 1,
  id: `snapshot-${id}`,
  owner,
  name: 'Opening',
  savedAt,
  sections: { workspace: { songs: songs(count), layers: [{ lut: { values: table(shade) } }], name: id } },
});

const project = (snapshots: readonly GlobalSnapshot[]): ProjectFile => ({
  format: 'corvellan-project',
  version: 1,
  id: 'project-1',
  owner: email,
  name: 'Sunday',
  createdAt: savedAt,
  savedAt,
  workspace: snapshot('now', email, 1200, 0),
  snapshots,
});
const inLibrary = (id: string, count: number, shade = 0) => snapshot(id, `${email}::project::project-1`, count, shade);
const plain = (value: unknown): unknown => JSON.parse(JSON.stringify(value));

test('what snapshots share stands in a file once, also after the library has grown in its midst', async () => {
  const whole = project([inLibrary('a', 1200), inLibrary('b', 1199), inLibrary('c', 1200, 1)]);
  // As earlier versions have written it.
  const old = new Blob([JSON.stringify(whole)]);
  const opened = await readProjectDocument(old, email);
  const file = projectFileOf(opened);
  const alone = projectFileOf(await readProjectDocument(new Blob([JSON.stringify(project([]))]), email));
  const oneTable = JSON.stringify(table(1)).length;
  expect(file.size).toBeLessThan(alone.size + oneTable + 300_000);

  const again = await readProjectDocument(file, email);
  const readPart = async (sha256: string) => again.parts.get(sha256) ?? new Uint8Array();
  for (const [index, before] of whole.snapshots.entries()) {
    const divided = again.project.snapshots[index];
    expect(divided && plain(await wholeSnapshot(divided, readPart))).toEqual(plain(before));
  }
  expect(plain(await wholeSnapshot(again.project.workspace, readPart))).toEqual(plain(whole.workspace));
});

test('a small project is written as ever', async () => {
  const small = { ...project([]), workspace: { ...project([]).workspace, sections: { workspace: { name: 'now' } } } };
  const text = JSON.stringify(small);
  expect(await projectFileOf(await readProjectDocument(new Blob([text]), email)).text()).toBe(text);
});

const [first = '', second = ''] = ['a', 'b'].map((digit) => digit.repeat(64));
test.each<[string, unknown]>([
  ['nobody has', {}],
  ['comes later', { [second]: [{ listParts: [first] }], [first]: [1] }],
  ['names itself', { [second]: [{ listParts: [second] }] }],
  ['is no list', { [second]: 'text' }],
])('a file that names a part which %s is refused', async (_, parts) => {
  const workspace = { ...project([]).workspace, sections: { workspace: { songs: { listParts: [second] } } } };
  const file = new Blob([JSON.stringify({ ...project([]), workspace, parts })]);
  await expect(readProjectDocument(file, email)).rejects.toThrow('A part of the snapshot is missing');
});

test('a small file that would fill the memory is refused', async () => {
  const digest = (level: number) => level.toString(16).padStart(64, 'e');
  const levels = Array.from({ length: 60 }, (_, level) => level);
  const parts = Object.fromEntries(
    levels.map((level) => [
      digest(level),
      level === 0 ? [1, 2] : { listParts: [digest(level - 1), digest(level - 1)] },
    ]),
  );
  const workspace = { ...project([]).workspace, sections: { workspace: { songs: { listParts: [digest(59)] } } } };
  const file = new Blob([JSON.stringify({ ...project([]), workspace, parts })]);
  await expect(readProjectDocument(file, email)).rejects.toThrow('A part of the snapshot is missing');
});
