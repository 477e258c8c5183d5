import { expect, test } from 'vitest';
import { leaningPoint, type Pose, seen } from './matrix.ts';

const box = { width: 1600, height: 400 };
const upright: Pose = { x: 960, y: 540, depth: 0, rotateX: 0, rotateY: 0 };

test('a tilted layer draws together at its far edge, and its middle line stays level', () => {
  const { lean } = seen({ ...upright, rotateX: -10, rotateY: 20 }, box);
  const at = (x: number, y: number) => (lean ? leaningPoint(lean, x, y) : [x, y]);
  const height = (x: number): number => (at(x, 400)[1] ?? 0) - (at(x, 0)[1] ?? 0);
  // The right edge is turned away from the viewer.
  expect(height(1600)).toBeLessThan(400 * Math.cos((10 * Math.PI) / 180));
  expect(height(0)).toBeGreaterThan(400);
  for (const x of [0, 800, 1600]) expect(at(x, 200)[1]).toBeCloseTo(200);
  // As far from the eye as trigonometry says: half a box, turned by 20 degrees, 1400 pixels away.
  const [away, across] = [800 * Math.sin((20 * Math.PI) / 180), 800 * Math.cos((20 * Math.PI) / 180)];
  const turned = seen({ ...upright, rotateY: 20 }, box).lean;
  expect(turned && leaningPoint(turned, 1600, 200)[0]).toBeCloseTo(800 + (across * 1400) / (1400 + away), 6);
});

test('a layer without a tilt is only placed', () => {
  expect(seen({ ...upright, depth: 140 }, box)).toEqual({
    matrix: [expect.closeTo(1.1111), 0, 0, expect.closeTo(1.1111), expect.anything(), expect.anything()],
    lean: null,
  });
});
