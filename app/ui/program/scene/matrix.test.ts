import { expect, test } from 'vitest';
import { leaningPoint, type Pose, seen } from './matrix.ts';

const box = { width: 1600, height: 400 };
const sine = (degrees: number): number => Math.sin((degrees * Math.PI) / 180);
const cosine = (degrees: number): number => Math.cos((degrees * Math.PI) / 180);

/** Step by step: tilted, brought to its place, and seen from 1400 pixels before the picture. */
function bySteps({ x, y, depth, rotateX, rotateY }: Pose, px: number, py: number): number[] {
  let [u, v, w] = [px - box.width / 2, py - box.height / 2, 0];
  [u, w] = [u * cosine(rotateY) + w * sine(rotateY), w * cosine(rotateY) - u * sine(rotateY)];
  [v, w] = [v * cosine(rotateX) - w * sine(rotateX), v * sine(rotateX) + w * cosine(rotateX)];
  const near = 1400 / (1400 - w - depth);
  return [998.4 + near * (u + x - 998.4), 453.6 + near * (v + y - 453.6)];
}

test('a tilted layer is seen where the room puts it', () => {
  const pose: Pose = { x: 900, y: 500, depth: 30, rotateX: -12, rotateY: 14 };
  const { matrix, lean } = seen(pose, box);
  const [a, b, c, d, e, f] = matrix;
  for (const [px, py] of [
    [0, 0],
    [1600, 0],
    [300, 400],
  ] as const) {
    const [x, y] = lean ? leaningPoint(lean, px, py) : [px, py];
    const [right, down] = bySteps(pose, px, py);
    expect(a * x + c * y + e).toBeCloseTo(right ?? 0, 6);
    expect(b * x + d * y + f).toBeCloseTo(down ?? 0, 6);
  }
});

test('a layer without a tilt is only placed', () => {
  expect(seen({ x: 900, y: 500, depth: 0, rotateX: 0, rotateY: 0 }, box).lean).toBeNull();
});
