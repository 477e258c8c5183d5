import { expect, test } from 'vitest';
import { listRemoteCommands, validateRemoteCommand } from './remote-command.ts';
import { validateRemoteItem, validateRemoteState } from './remote-state.ts';

const long = (length: number) => 'x'.repeat(length);
const RANGE = 'Level or position is out of range';

function verdict(check: (value: unknown) => unknown, value: unknown): unknown {
  try {
    return check(value) ?? 'passes';
  } catch (problem) {
    return problem instanceof Error && problem.message;
  }
}

test('the vocabulary is the one that phones and agents were written for', () => {
  const all = listRemoteCommands();
  const count = (scope: string) => all.filter((one) => one.scope === scope).length;
  expect(['queues', 'lighting', 'audio', 'streaming'].map(count)).toEqual([38, 13, 8, 3]);
  const refusedWith = (sentence: string, fields = {}) =>
    all.filter(({ type }) => verdict(validateRemoteCommand, { type, ...fields }) === sentence).length;
  expect(refusedWith('Choose an available item')).toBe(32);
  expect(refusedWith('Choose on or off', { id: 'a' })).toBe(13);
  expect(refusedWith(RANGE, { id: 'a' })).toBe(11);
});

test.each<[unknown, string]>([
  [[], 'Unsupported remote command'],
  [{ type: 'toString' }, 'Unsupported remote command'],
  [{ type: 'queue.next', more: 1 }, 'Unsupported remote command'],
  [{ type: 'queue.next', value: 'ignored' }, 'queues'],
  [{ type: 'queue.next', id: '' }, 'Invalid item'],
  [{ type: 'queue.next', expected: long(161) }, 'Invalid expected selection'],
  [{ type: 'queue.take', id: long(161) }, 'Choose an available item'],
  [{ type: 'audio.mute', value: 1 }, 'Choose an available item'],
  [{ type: 'audio.mute', id: 'a', value: 1 }, 'Choose on or off'],
  [{ type: 'audio.fader', id: 'a', value: 1.25 }, 'audio'],
  [{ type: 'audio.fader', id: 'a', value: 1.26 }, RANGE],
  [{ type: 'audio.fader', id: 'a', value: '1' }, RANGE],
  [{ type: 'audio.pan', id: 'a', value: Number.NaN }, RANGE],
  [{ type: 'queue.lines.select', value: 3.5 }, 'Choose a song line'],
  [{ type: 'queue.lines.select', value: 3 }, 'Refresh the selection before changing it'],
  [{ type: 'layer.take', expected: '' }, 'Refresh the selection before changing it'],
  [{ type: 'light.channel', id: 'a', value: 1 }, 'Refresh the selection before changing it'],
  [{ type: 'library.search', value: '' }, 'queues'],
  [{ type: 'library.scripture', value: '   ' }, 'Invalid library search or reference'],
  [{ type: 'library.verse', value: 1 }, 'Choose a verse direction and current preview'],
  [{ type: 'background.filter', value: 'all' }, 'Choose a background library'],
  [{ type: 'background.page', value: 0.5 }, 'Choose a background page'],
  [{ type: 'background.apply', id: 'a', expected: 'b' }, 'Refresh the selected background'],
  [{ type: 'live.mode', value: 'layers' }, 'Choose playlist or layers'],
  [{ type: 'layer.timer', id: 'a', value: 'stop' }, 'Choose start, pause or reset'],
  [{ type: 'layer.move', id: 'a', value: 0 }, 'Invalid layer direction'],
  [{ type: 'quiz.control', id: 'a', value: 'skip' }, 'Invalid Q&A action'],
  [{ type: 'quiz.select', id: 'a', value: 200 }, 'Invalid question'],
  [{ type: 'quiz.select', id: 'a', value: 1, expected: '1000' }, 'Refresh the current question'],
  [{ type: 'scoreboard.duration', id: 'a', value: 2.5 }, 'queues'],
  [{ type: 'scoreboard.duration', id: 'a', value: 3_600_000 }, 'Choose a duration from 1 to 3599999 seconds'],
  [{ type: 'scoreboard.configure', id: 'a', value: long(80), expected: 'title' }, 'queues'],
  [{ type: 'scoreboard.configure', id: 'a', value: long(51), expected: 'home' }, 'Invalid scoreboard text'],
  [{ type: 'scoreboard.configure', id: 'a', value: 'x', expected: 'constructor' }, 'Invalid scoreboard text'],
  [{ type: 'scoreboard.score', id: 'a', value: 11, expected: 'home' }, 'Invalid scoreboard score'],
  [{ type: 'scoreboard.clock', id: 'a', value: true }, 'Invalid scoreboard clock'],
])('command %#', (command, expected) => expect(verdict(validateRemoteCommand, command)).toBe(expected));

test.each<[object, string]>([
  [{ name: '', pan: -1 }, 'passes'],
  [{ id: '' }, 'Invalid remote item'],
  [{ url: '/secret' }, 'Invalid remote item'],
  [{ count: 0, homeName: 1 }, 'Invalid question count'],
  [{ awayName: long(51) }, 'Invalid team name'],
  [{ homeScore: 10_000 }, 'Invalid team score'],
  [{ loop: null }, 'Invalid item switch'],
  [{ detail: long(241) }, 'Invalid item value'],
])('item %#', (fields, expected) =>
  expect(verdict(validateRemoteItem, { id: 'a', name: 'A', ...fields })).toBe(expected),
);

const item = { id: 'a', name: 'A' };

test.each<[object, string]>([
  [{ mode: 'layer', position: 1e12 }, 'passes'],
  [{ password: 'x' }, 'Invalid remote area'],
  [{ items: undefined }, 'Invalid remote catalog'],
  [{ pages: Array(201).fill(item) }, 'Invalid remote catalog'],
  [{ quizzes: [{ ...item, count: 201 }], selected: 1 }, 'Invalid question count'],
  [{ revision: long(161) }, 'Invalid remote selection'],
  [{ backgroundKind: 'Mine' }, 'Invalid background library'],
  [{ backgroundTotal: -1 }, 'Invalid background page'],
  [{ uploadsEnabled: 1 }, 'Invalid remote switch'],
  [{ programText: long(2401) }, 'Invalid cue text'],
  [{ monitor: 1.3 }, 'Invalid remote level'],
  [{ previewText: long(350_000) }, 'Invalid remote state'],
])('view %#', (fields, expected) =>
  expect(verdict(validateRemoteState, { audio: { name: 'A', items: [], ...fields } })).toBe(expected),
);

test('there is no fifth scope', () =>
  expect(verdict(validateRemoteState, { admin: { name: 'A', items: [] } })).toBe('Invalid remote area'));
