import type { Size } from '../model/layer-media.ts';

/** How a box lies on the picture, in the order of pages and canvases: x' = a x + c y + e, y' = b x + d y + f. */
export type Matrix = readonly [a: number, b: number, c: number, d: number, e: number, f: number];

/**
 * What a box that leans into the depth has more than a flat one: the point x, y of the box is seen at
 * (a x + b y + c) / w, (d x + e y + f) / w of it, where w = g x + h y + 1.
 */
export type Lean = readonly [a: number, b: number, c: number, d: number, e: number, f: number, g: number, h: number];

/** A box in the room before the picture. Lengths are pixels of the picture, angles degrees. */
export type Pose = {
  /** The centre of the box. */
  readonly x: number;
  readonly y: number;
  /** Towards the viewer. */
  readonly depth: number;
  readonly rotateX: number;
  readonly rotateY: number;
};

/** Where the viewer stands: this far from a picture of 1920 x 1080, and before this point of it. */
const distance = 1400;
const eye = { x: 0.52 * 1920, y: 0.42 * 1080 };

const radians = (degrees: number): number => (degrees * Math.PI) / 180;

/**
 * How a box is seen. The matrix puts it in its place, the larger the nearer it is; the lean does the rest, where there
 * is anything to be seen of it: the far edge draws together, the near one apart. Its middle stays level whatever the
 * tilt: a line of text that climbs looks like a mistake.
 */
export function seen(pose: Pose, box: Size): { readonly matrix: Matrix; readonly lean: Lean | null } {
  const [sx, cx] = [Math.sin(radians(pose.rotateX)), Math.cos(radians(pose.rotateX))];
  const [sy, cy] = [Math.sin(radians(pose.rotateY)), Math.cos(radians(pose.rotateY))];
  const near = distance / (distance - pose.depth);
  const [x, y] = [eye.x + near * (pose.x - eye.x), eye.y + near * (pose.y - eye.y)];
  return {
    matrix: matrixAround(x, y, [near, 0, 0, near], box),
    lean: leanOf(
      { length: cy, nearer: (-near * sy * cx) / distance },
      { length: cx, nearer: (near * sx) / distance },
      box,
    ),
  };
}

/** A step to the right, or down, on the tilted box: how long it is seen, and how much it leads towards the viewer. */
type Step = { readonly length: number; readonly nearer: number };

/** Smaller shifts than half a pixel can't be seen. */
const SEEN = 0.5;

function leanOf(right: Step, down: Step, { width, height }: Size): Lean | null {
  const [x, y] = [width / 2, height / 2];
  const [g, h] = [-right.nearer, -down.nearer];
  // From the middle of the box each step is the shorter, the farther away it ends; told from the corner.
  const away = 1 - g * x - h * y;
  const lean: Lean = [
    (right.length + g * x) / away,
    (h * x) / away,
    x - (right.length * x) / away,
    (g * y) / away,
    (down.length + h * y) / away,
    y - (down.length * y) / away,
    g / away,
    h / away,
  ];
  const isSeen = [
    [0, 0],
    [width, 0],
    [0, height],
    [width, height],
  ].some(([px = 0, py = 0]) => {
    const [leaningX, leaningY] = leaningPoint(lean, px, py);
    return Math.hypot(leaningX - px, leaningY - py) > SEEN;
  });
  return isSeen ? lean : null;
}

export function leaningPoint([a, b, c, d, e, f, g, h]: Lean, x: number, y: number): readonly [number, number] {
  const away = g * x + h * y + 1;
  return [(a * x + b * y + c) / away, (d * x + e * y + f) / away];
}

/** How much a box over the whole picture has to grow so that it still covers it when it is turned. */
export function coverScale(turn: number, { width, height }: Size): number {
  const [sine, cosine] = [Math.abs(Math.sin(radians(turn))), Math.abs(Math.cos(radians(turn)))];
  return Math.max((width * cosine + height * sine) / width, (width * sine + height * cosine) / height);
}

/** A change around the middle of a box: moved, turned, scaled, and turned around its upright axis. */
export type Shift = {
  readonly across: number;
  readonly down: number;
  readonly turn: number;
  readonly scale: number;
  readonly turnAround: number;
};

export function shifted(matrix: Matrix, box: Size, shift: Shift): Matrix {
  const [a, b, c, d, e, f] = matrix;
  const [sine, cosine] = [shift.scale * Math.sin(radians(shift.turn)), shift.scale * Math.cos(radians(shift.turn))];
  const narrow = Math.cos(radians(shift.turnAround));
  return matrixAround(
    e + (a * box.width + c * box.height) / 2 + shift.across,
    f + (b * box.width + d * box.height) / 2 + shift.down,
    [narrow * (a * cosine - b * sine), narrow * (a * sine + b * cosine), c * cosine - d * sine, c * sine + d * cosine],
    box,
  );
}

/** Puts the middle of a box at x, y. */
export function matrixAround(
  x: number,
  y: number,
  [a, b, c, d]: readonly [number, number, number, number],
  { width, height }: Size,
): Matrix {
  return [a, b, c, d, x - (a * width + c * height) / 2, y - (b * width + d * height) / 2];
}
