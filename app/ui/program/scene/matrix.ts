import type { Size } from '../model/layer-media.ts';

/**
 * How a flat box lies on the picture. The point x, y of the box stands at (a x + b y + c) / w, (d x + e y + f) / w,
 * where w = g x + h y + 1. With g and h at 0 the box is only moved, turned and scaled; else it leans into the depth.
 */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number, g: number, h: number];

/** A box in the room before the picture. Lengths are pixels of the picture, angles degrees. */
export type Pose = {
  /** The centre of the box. */
  readonly x: number;
  readonly y: number;
  /** Towards the viewer. */
  readonly depth: number;
  readonly rotateX: number;
  readonly rotateY: number;
  readonly rotate: number;
  readonly scale: number;
};

/** Where the viewer stands: this far from a picture of 1920 x 1080, and before this point of it. */
const distance = 1400;
const eye = { x: 0.52 * 1920, y: 0.42 * 1080 };

const radians = (degrees: number): number => (degrees * Math.PI) / 180;

export function matrixOf({ x, y, depth, rotateX, rotateY, rotate, scale }: Pose, { width, height }: Size): Matrix {
  const [sx, cx] = [Math.sin(radians(rotateX)), Math.cos(radians(rotateX))];
  const [sy, cy] = [Math.sin(radians(rotateY)), Math.cos(radians(rotateY))];
  const [sz, cz] = [Math.sin(radians(rotate)), Math.cos(radians(rotate))];
  // One step to the right and one step down on the box, as steps in the room: scaled, turned, then tilted.
  const stepped = (right: number, down: number): readonly [number, number, number] => {
    const [u, v] = [scale * (right * cz - down * sz), scale * (right * sz + down * cz)];
    const [across, away] = [u * cy, -u * sy];
    return [across, v * cx - away * sx, v * sx + away * cx];
  };
  const [right, down] = [stepped(1, 0), stepped(0, 1)];
  const corner = [x, y, depth].map(
    (centre, axis) => centre - ((right[axis] ?? 0) * width + (down[axis] ?? 0) * height) / 2,
  ) as [number, number, number];

  const nearness = 1 - corner[2] / distance;
  const [g, h] = [-right[2] / distance / nearness, -down[2] / distance / nearness];
  return [
    eye.x * g + right[0] / nearness,
    eye.x * h + down[0] / nearness,
    eye.x + (corner[0] - eye.x) / nearness,
    eye.y * g + right[1] / nearness,
    eye.y * h + down[1] / nearness,
    eye.y + (corner[1] - eye.y) / nearness,
    g,
    h,
  ];
}

export function pointOn([a, b, c, d, e, f, g, h]: Matrix, x: number, y: number): readonly [number, number] {
  const away = g * x + h * y + 1;
  return [(a * x + b * y + c) / away, (d * x + e * y + f) / away];
}

/** Where a smaller box stands on the picture: its centre at x, y of the larger one, turned and scaled there. */
export function within(
  [a, b, c, d, e, f, g, h]: Matrix,
  size: Size,
  { x, y, turn, scale }: { readonly x: number; readonly y: number; readonly turn: number; readonly scale: number },
): Matrix {
  const [right, down] = [scale * Math.cos(radians(turn)), scale * Math.sin(radians(turn))];
  const left = x - (right * size.width - down * size.height) / 2;
  const top = y - (down * size.width + right * size.height) / 2;
  const away = g * left + h * top + 1;
  const row = (u: number, v: number): readonly [number, number] => [
    (u * right + v * down) / away,
    (v * right - u * down) / away,
  ];
  const [a1, b1] = row(a, b);
  const [d1, e1] = row(d, e);
  const [g1, h1] = row(g, h);
  return [a1, b1, (a * left + b * top + c) / away, d1, e1, (d * left + e * top + f) / away, g1, h1];
}

export const isFlat = ([, , , , , , g, h]: Matrix): boolean => Math.abs(g) < 1e-7 && Math.abs(h) < 1e-7;

/**
 * How much a box over the whole picture has to grow so that it still covers the picture when it is tilted and turned.
 */
export function coverScale(pose: Pose, picture: Size): number {
  const [a, b, c, d, e, f, g, h] = matrixOf({ ...pose, scale: 1 }, picture);
  let scale = 1;
  for (const [px, py] of [
    [0, 0],
    [picture.width, 0],
    [0, picture.height],
    [picture.width, picture.height],
  ] as const) {
    // The point of the box's plane that is seen in this corner.
    const [a1, b1, c1] = [a - px * g, b - px * h, px - c];
    const [d1, e1, f1] = [d - py * g, e - py * h, py - f];
    const whole = a1 * e1 - b1 * d1;
    const [x, y] = [(c1 * e1 - b1 * f1) / whole, (a1 * f1 - c1 * d1) / whole];
    scale = Math.max(scale, Math.abs(2 * (x / picture.width) - 1), Math.abs(2 * (y / picture.height) - 1));
  }
  return Number.isFinite(scale) ? Math.min(scale, 4) : 1;
}
