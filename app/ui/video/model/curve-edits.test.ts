/*
 * Checks that moving or adding a curve point keeps the points in order, apart from each other and
 * within the edges.
 */
import { expect, test } from 'vitest';
import { defaultColorGrade, validateColorGrade } from './color-grade.ts';
import { withNewPoint, withPointAt } from './curve-edits.ts';
import { identityCurve } from './grade-curves.ts';

const through = (...places: number[]) => [0, ...places, 1].map((x) => ({ x, y: 0.5 }));

test('a point that is dragged against its neighbour leaves the grade sound, wherever that stands', () => {
  const grade = defaultColorGrade();
  // Many places are tried because x + 0.001 rounds differently from one to the next, and
  // validateColorGrade has to accept each gap.
  for (let x = 0.01; x < 0.98; x += 0.0137) {
    const luma = withPointAt('luma', through(x, 0.99), 2, { x: 0, y: 2 });
    expect(luma[2]).toEqual({ x: x + 0.001, y: 1 });
    validateColorGrade({ ...grade, curves: { ...grade.curves, luma } });
  }
});

test('the ends stay at the edges, and those of a hue curve move together', () => {
  expect(withPointAt('lumaSat', through(), 1, { x: 0.5, y: 0.8 })).toEqual([
    { x: 0, y: 0.5 },
    { x: 1, y: 0.8 },
  ]);
  expect(withPointAt('hueSat', through(), 1, { x: 0.5, y: 0.8 })).toEqual([
    { x: 0, y: 0.8 },
    { x: 1, y: 0.8 },
  ]);
});

test('a new point takes its place in the row, unless there is no room', () => {
  expect(withNewPoint(through(0.2, 0.8), { x: 0.5, y: 0.5 })).toEqual({ curve: through(0.2, 0.5, 0.8), index: 2 });
  // The end at 0 does not count as near, so the point is held at 0.002 and still added.
  expect(withNewPoint(identityCurve('lumaSat'), { x: 0, y: 0.5 })?.curve).toEqual(through(0.002));
  expect(withNewPoint(through(0.5), { x: 0.504, y: 0 })).toBeUndefined();
  // With the two ends these make 24 points, which leaves no room for another.
  const full = through(...Array.from({ length: 22 }, (_, at) => (at + 1) / 100));
  expect(withNewPoint(full, { x: 0.9, y: 0 })).toBeUndefined();
});
