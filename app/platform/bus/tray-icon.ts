type Color = readonly [red: number, green: number, blue: number];

/** A line with round ends, on a square of 32: the program's sign is made of nothing else. */
type Stroke = { readonly x: readonly [number, number]; readonly y: readonly [number, number]; readonly radius: number };

const GRID = 32;
const ground: Color = [0x13, 0x15, 0x19];
const words: Color = [0xec, 0xee, 0xf2];
const onAir: Color = [0xe5, 0x48, 0x4d];

const sign: readonly (readonly [Stroke, Color])[] = [
  [{ x: [8, 24], y: [9, 9], radius: 1.3 }, words],
  [{ x: [8, 24], y: [15, 15], radius: 1.3 }, words],
  [{ x: [8, 17], y: [21, 21], radius: 1.3 }, words],
  [{ x: [23, 23], y: [21.5, 21.5], radius: 3.4 }, onAir],
];
const tile: Stroke = { x: [7, 25], y: [7, 25], radius: 7 };

/** The sign of `favicon.svg` as a tray wants it: alpha, red, green and blue of each point, row by row. */
export function trayIcon(size: number): Buffer {
  const points = Buffer.alloc(size * size * 4);
  const scale = size / GRID;
  for (let index = 0; index < size * size; index++) {
    const [x, y] = [((index % size) + 0.5) / scale, (Math.floor(index / size) + 0.5) / scale];
    const cover = (stroke: Stroke) => Math.min(1, Math.max(0, 0.5 - distance(stroke, x, y) * scale));
    const channel = (which: 0 | 1 | 2) =>
      sign.reduce((below, [stroke, color]) => below + (color[which] - below) * cover(stroke), ground[which]);
    points.set([255 * cover(tile), channel(0), channel(1), channel(2)].map(Math.round), index * 4);
  }
  return points;
}

/** Negative inside. */
function distance({ x: [left, right], y: [top, bottom], radius }: Stroke, x: number, y: number): number {
  return Math.hypot(Math.max(left - x, 0, x - right), Math.max(top - y, 0, y - bottom)) - radius;
}
