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
  readonly rotate: number;
  readonly scale: number;
};

/** Where the viewer stands: this far from a picture of 1920 x 1080, and before this point of it. */
const distance = 1400;
const eye = { x: 0.52 * 1920, y: 0.42 * 1080 };

const radians = (degrees: number): number => (degrees * Math.PI) / 180;

/**
 * How a box is seen. The matrix moves, turns and scales it; the lean does the rest, where there is anything to be seen of
 * it: the far edge draws together, the near one apart. It stays the same while the box only moves.
 */
export function seen(pose: Pose, box: Size): { readonly matrix: Matrix; readonly lean: Lean | null } {
  const [sx, cx] = [Math.sin(radians(pose.rotateX)), Math.cos(radians(pose.rotateX))];
  const [sy, cy] = [Math.sin(radians(pose.rotateY)), Math.cos(radians(pose.rotateY))];
  const [sz, cz] = [Math.sin(radians(pose.rotate)), Math.cos(radians(pose.rotate))];
  // Lengths are seen the larger, the nearer they are. A step towards the viewer also leads away from the eye's point.
  const near = distance / (distance - pose.depth);
  const [fromEyeX, fromEyeY] = [near * (pose.x - eye.x), near * (pose.y - eye.y)];
  const scale = pose.scale * near;
  const matrix = matrixAround(
    eye.x + fromEyeX,
    eye.y + fromEyeY,
    [scale * cz, scale * sz, -scale * sz, scale * cz],
    box,
  );

  /** A step on the box, in pixels: turned, tilted, seen, and turned back, and how much it leads towards the viewer. */
  const stepped = (right: number, down: number): readonly [x: number, y: number, nearer: number] => {
    const [u, v] = [right * cz - down * sz, right * sz + down * cz];
    const [across, away] = [u * cy, -u * sy];
    const nearer = (scale * (v * sx + away * cx)) / distance;
    const [x, y] = [across + (fromEyeX * nearer) / scale, v * cx - away * sx + (fromEyeY * nearer) / scale];
    return [x * cz + y * sz, y * cz - x * sz, nearer];
  };
  return { matrix, lean: scale === 0 ? null : leanOf(stepped(1, 0), stepped(0, 1), box) };
}

type Step = readonly [x: number, y: number, nearer: number];

/** Smaller shifts than half a pixel can't be seen. */
const SEEN = 0.5;

function leanOf([a, d, right]: Step, [b, e, down]: Step, { width, height }: Size): Lean | null {
  const [x, y] = [width / 2, height / 2];
  const [g, h] = [-right, -down];
  // From the middle of the box each step leads where it leads, shorter the farther away it ends; told from the corner.
  const away = 1 - g * x - h * y;
  const lean: Lean = [
    (a + g * x) / away,
    (b + h * x) / away,
    x - (a * x + b * y) / away,
    (d + g * y) / away,
    (e + h * y) / away,
    y - (d * x + e * y) / away,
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

/** How much a box over the whole picture has to grow so that it still covers the picture as it lies. */
export function coverScale([a, b, c, d, e, f]: Matrix, picture: Size): number {
  const whole = a * d - b * c;
  let scale = 1;
  for (const [x, y] of [
    [0, 0],
    [picture.width, 0],
    [0, picture.height],
    [picture.width, picture.height],
  ] as const) {
    // The point of the box that is seen in this corner.
    const across = (d * (x - e) - c * (y - f)) / whole;
    const down = (a * (y - f) - b * (x - e)) / whole;
    scale = Math.max(scale, Math.abs((2 * across) / picture.width - 1), Math.abs((2 * down) / picture.height - 1));
  }
  return Number.isFinite(scale) ? Math.min(scale, 4) : 1;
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
function matrixAround(
  x: number,
  y: number,
  [a, b, c, d]: readonly [number, number, number, number],
  { width, height }: Size,
): Matrix {
  return [a, b, c, d, x - (a * width + c * height) / 2, y - (b * width + d * height) / 2];
}
