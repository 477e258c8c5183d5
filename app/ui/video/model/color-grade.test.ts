/*
 * Checks when a grade counts as changing the picture, how curves run between and beyond their
 * points, and that wheel points survive the way to colour offsets and back. Cases lay their
 * changes over the default grade.
 */
import { expect, test } from 'vitest';
import { defaultColorGrade, isColorGradeActive, rgbToWheelPoint, wheelPointToRgb } from './color-grade.ts';
import { evaluateGradeCurve } from './grade-curves.ts';

const none = defaultColorGrade();
const curve = (...points: readonly (readonly [number, number])[]) => points.map(([x, y]) => ({ x, y }));
const raised = (by: number) => ({ curves: { ...none.curves, red: curve([0, by], [1, 1]) } });

// An exposure of 5 lies outside -4 to 4, so that grade is invalid and counts as inactive. The two
// raised curves enclose the tolerance for an identity curve.
test.each([
  ['a new grade', {}, false],
  ['a pivot alone', { pivot: 0.2 }, false],
  ['no strength', { exposure: 1, strength: 0 }, false],
  ['the least strength', { exposure: 0.5, strength: 0.01 }, true],
  ['a wheel', { wheels: { ...none.wheels, gain: { rgb: [0, 0.1, 0], master: 0 } } }, true],
  ['a point that rounding has moved', raised(0.0000005), false],
  ['a point that a hand has moved', raised(0.00001), true],
  ['a torn grade', { exposure: 5 }, false],
])('whether %s changes the picture', (_, change, isActive) =>
  expect(isColorGradeActive({ ...none, ...change })).toBe(isActive),
);

test.each([
  ['bends through uneven points', curve([0, 0], [0.25, 0.5], [1, 1]), 0.125, 0.2784],
  ['does so behind them', curve([0, 0], [0.25, 0.5], [1, 1]), 0.625, 0.7898],
  ['is level at a peak', curve([0, 0], [0.5, 1], [1, 0]), 0.49, 0.9992],
  ['stays on a plateau', curve([0, 0], [0.5, 0.5], [1, 0.5]), 0.6, 0.5],
  ['holds beyond its end', curve([0, 0.2], [1, 0.7]), 3, 0.7],
])('a curve %s', (_, points, x, y) => expect(evaluateGradeCurve(points, x)).toBeCloseTo(y, 3));

test('a wheel gives its point back, and one from outside on its edge', () => {
  expect(rgbToWheelPoint(wheelPointToRgb(0.3, -0.4))).toEqual({ x: expect.closeTo(0.3), y: expect.closeTo(-0.4) });
  // The point (3, 4) lies 5 from the centre; its radius is cut to 1 and its angle kept, which
  // gives 3/5 and 4/5.
  expect(rgbToWheelPoint(wheelPointToRgb(3, 4))).toEqual({ x: expect.closeTo(0.6), y: expect.closeTo(0.8) });
});
