import { expect, test } from 'vitest';
import { jsonLength } from './json-text.ts';
import { UndoHistory } from './undo-history.ts';

/** Everything that undo, or redo, goes through from there. */
function walk<T>(history: UndoHistory<T>, from: T, redo = false): T[] {
  const next = history.step(from, redo);
  return next === undefined ? [] : [next, ...walk(history, next, redo)];
}

type Change = [value: number, group?: number];

test.each<[string, Change[], number[]]>([
  ['changes outside a gesture are a step each', [[1], [2]], [1, 0]],
  [
    'one drag is one step',
    [
      [1, 7],
      [2, 7],
      [3, 7],
    ],
    [0],
  ],
  [
    'two drags are two',
    [
      [1, 7],
      [2, 7],
      [3, 8],
      [4, 8],
    ],
    [2, 0],
  ],
  ['the same again is none', [[1], [1]], [0]],
  ['a drag that is given up is none', [[1], [2, 7], [1, 7]], [0]],
  ['a drag through its own beginning is one', [[1], [2, 7], [1, 7], [3, 7]], [1, 0]],
])('%s', (_, changes, undone) => {
  const history = new UndoHistory(0);
  for (const [value, group] of changes) history.observe(value, true, group);
  expect(walk(history, changes.at(-1)?.[0] ?? 0)).toEqual(undone);
});

test('redo outlives a drag that is given up, but no change', () => {
  const history = new UndoHistory<{ x?: number }>({});
  expect(history.step({ x: 1 })).toEqual({});
  history.observe({ x: 5 }, true, 1);
  history.observe({ x: undefined }, true, 1);
  expect(history.step({}, true)).toEqual({ x: 1 });
  history.step({ x: 1 });
  expect(history.step({ x: 2 }, true)).toBeUndefined();
});

test('the oldest steps go beyond thirty, and beyond 32 Mi characters', () => {
  const many = new UndoHistory(0);
  for (let value = 1; value <= 31; value += 1) many.observe(value);
  expect(walk(many, 31)).toHaveLength(30);
  expect(walk(many, 1, true)).toHaveLength(30);

  const song = { content: 'la'.repeat(4_500_000) };
  const large = new UndoHistory({ song, take: 0 });
  for (let take = 1; take <= 5; take += 1) large.observe({ song, take });
  expect(walk(large, { song, take: 5 }).map(({ take }) => take)).toEqual([4, 3, 2]);
});

test('a size is that of the JSON text', () => {
  const value = { a: [], 'b"': [1.5, null, undefined, { c: 'line\nbreak', d: undefined }], e: {}, f: false };
  expect(jsonLength(value)).toBe(JSON.stringify(value).length);
});

test('what a change left alone is not read again', () => {
  let reads = 0;
  const song = {
    get content() {
      reads += 1;
      return 'Amazing grace';
    },
  };
  const history = new UndoHistory({ song, size: 0 });
  for (let size = 1; size < 20; size += 1) history.observe({ song, size });
  expect(reads).toBe(1);
});
