/*
 * Checks the way of MIDI mappings out to a file and back in: which files are refused, what an
 * export leaves out, and how a merge treats inputs already in use. The fixtures are built around
 * one input, note 36 on channel 1 of `pads`, which `take` and `learnt` share.
 */
import { expect, test } from 'vitest';
import type { WorkspaceMidiBinding } from './bindings.ts';
import { workspaceMidiCommands } from './commands.ts';
import {
  type ConflictPolicy,
  checkImportedMidiMappings,
  exportProjectMidiMappings,
  mergeImportedMidiMappings,
  midiMappingFileText,
  type ProjectMidiBinding,
} from './mapping-file.ts';

/**
 * With eight channels, `audio.channel-9.mute` is well formed but has no target.
 */
const commands = workspaceMidiCommands(8);
const take: ProjectMidiBinding = { parameter: 'take-live', device: 'pads', channel: 1, kind: 'note', number: 36 };
const size: ProjectMidiBinding = { ...take, parameter: 'text-size', kind: 'cc', mode: 'relative-binary-offset' };
/**
 * Entries are unknown, so that a test can write what the type forbids.
 */
const fileOf = (...bindings: readonly unknown[]) => midiMappingFileText(bindings);
/**
 * Each gets its own device name, so none counts as a duplicate or a conflict.
 */
const many = (count: number) => Array.from({ length: count }, (_, place) => ({ ...take, device: `pads ${place}` }));

const merge = (current: readonly WorkspaceMidiBinding[], file: readonly ProjectMidiBinding[], policy: ConflictPolicy) =>
  mergeImportedMidiMappings(current, file, commands, policy, () => 'new');
/**
 * Without device and channel this has no exact input, so it never conflicts with an imported
 * mapping.
 */
const legacy: WorkspaceMidiBinding = { id: 'old', command: 'blackout', input: 'Pads', label: '', trigger: '144:36' };
const learnt = { ...legacy, id: 'learnt', device: 'pads', channel: 1 };

// The rows follow the order of the checks: length, JSON, header, each entry, duplicates, targets.
// The two `size` entries differ only in mode, which does not make them distinct.
test.each([
  [' '.repeat(262_145), 'MIDI mappings exceed 256 KB'],
  ['{', 'JSON'],
  [fileOf().replace('1', '"1"'), 'Expected version 1 project MIDI mappings'],
  [fileOf(...many(513)), 'Expected version 1 project MIDI mappings'],
  [fileOf(null), 'Invalid explicit MIDI binding'],
  [fileOf({ ...take, parameter: 'Take-live' }), 'Invalid explicit MIDI binding'],
  [fileOf({ ...take, device: ' ' }), 'Invalid explicit MIDI binding'],
  [fileOf({ ...take, mode: size.mode }), 'Invalid explicit MIDI binding'],
  [fileOf(size, { ...size, mode: 'absolute' }), 'Duplicate MIDI binding'],
  [fileOf(take, { ...take, parameter: 'audio.channel-9.mute' }), 'unsupported target'],
  [fileOf({ ...take, parameter: 'text-size' }), 'unsupported target'],
  [fileOf({ ...size, parameter: 'take-live' }), 'unsupported target'],
])('file %# is refused whole', (text, refusal) => {
  expect(() => checkImportedMidiMappings(text, commands)).toThrow(refusal);
});

// `omitted` counts `legacy` and `gone`. The second copy of `list` is dropped without being
// counted, and the explicit `absolute` mode disappears from the text.
test('an export comes back as it was, without what no file can hold', () => {
  const list = merge([], [{ ...take, mode: 'absolute' }, size], 'keep-existing');
  const gone = { ...learnt, command: 'gone' };
  const { json, count, omitted } = exportProjectMidiMappings([...list, legacy, gone, ...list], commands);
  expect([count, omitted]).toEqual([2, 2]);
  expect(json).toBe(JSON.stringify({ version: 1, scope: 'project', bindings: [take, size] }, null, 2));
  expect(merge(list, checkImportedMidiMappings(json, commands), 'keep-existing')).toEqual(list);
});

// Replacing removes `learnt` and lets in both imported commands on its input; keeping shuts both
// out. `legacy` stays either way.
test.each<[ConflictPolicy, string[]]>([
  ['keep-existing', ['old blackout', 'learnt blackout', 'new text-size']],
  ['replace-conflicts', ['old blackout', 'new take-live', 'new next-cue', 'new text-size']],
])('%s settles an input that both use', (policy, after) => {
  const merged = merge([legacy, learnt], [take, { ...take, parameter: 'next-cue' }, size], policy);
  expect(merged.map(({ id, command }) => `${id} ${command}`)).toEqual(after);
});

// The old binding does not count towards the limit, so 513 entries pass; `learnt` is exact and
// makes 513 that count.
test('a merge ends at 512 exact mappings', () => {
  expect(merge([legacy], many(512), 'keep-existing')).toHaveLength(513);
  expect(() => merge([learnt], many(512), 'keep-existing')).toThrow('MIDI mappings exceed 512 bindings');
});
