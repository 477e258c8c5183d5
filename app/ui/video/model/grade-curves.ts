import { clamp } from '../../../shared/clamp.ts';

export type CurvePoint = { readonly x: number; readonly y: number };

/** 2 to 24 points between 0 and 1, from left to right. */
export type GradeCurve = readonly CurvePoint[];

export const MOST_POINTS = 24;
/** From a point to the next. */
export const LEAST_STEP = 0.001;

/** In the order of the rows that a renderer reads. */
export const gradeCurveKeys = [
  'luma',
  'red',
  'green',
  'blue',
  'hueHue',
  'hueSat',
  'hueLuma',
  'lumaSat',
  'satSat',
  'satLuma',
] as const;

export type GradeCurveKey = (typeof gradeCurveKeys)[number];
export type GradeCurves = Readonly<Record<GradeCurveKey, GradeCurve>>;

export const gradeCurveLabels: Readonly<Record<GradeCurveKey, string>> = {
  luma: 'Luma',
  red: 'Red',
  green: 'Green',
  blue: 'Blue',
  hueHue: 'Hue vs Hue',
  hueSat: 'Hue vs Saturation',
  hueLuma: 'Hue vs Luma',
  lumaSat: 'Luma vs Saturation',
  satSat: 'Saturation vs Saturation',
  satLuma: 'Saturation vs Luma',
};

/** Such a curve gives the new value itself; the others give a change, and none at half their height. */
export function isChannelCurve(key: GradeCurveKey): boolean {
  return key === 'luma' || key === 'red' || key === 'green' || key === 'blue';
}

const neutralAt = (key: GradeCurveKey, x: number): number => (isChannelCurve(key) ? x : 0.5);

export function identityCurve(key: GradeCurveKey): GradeCurve {
  return [0, 1].map((x) => ({ x, y: neutralAt(key, x) }));
}

export function identityCurves(): GradeCurves {
  return Object.fromEntries(gradeCurveKeys.map((key) => [key, identityCurve(key)])) as GradeCurves;
}

export function isIdentityCurve(key: GradeCurveKey, curve: GradeCurve): boolean {
  return curve.every(({ x, y }) => Math.abs(y - neutralAt(key, x)) <= 0.000001);
}

/** A smooth line through the points that never swings beyond the two that it runs between. */
export function evaluateGradeCurve(points: GradeCurve, input: number): number {
  const x = clamp(input, 0, 1);
  const end = points.findIndex((point, index) => index > 0 && point.x >= x);
  const [from, to] = [points[end - 1], points[end]];
  if (!from || !to) return x;
  const width = to.x - from.x;
  const t = (x - from.x) / width;
  const value =
    (2 * t ** 3 - 3 * t ** 2 + 1) * from.y +
    (t ** 3 - 2 * t ** 2 + t) * width * tangent(points[end - 2], from, to) +
    (3 * t ** 2 - 2 * t ** 3) * to.y +
    (t ** 3 - t ** 2) * width * tangent(points[end + 1], to, from);
  return clamp(value, Math.min(from.y, to.y), Math.max(from.y, to.y));
}

const slope = (a: CurvePoint, b: CurvePoint): number => (b.y - a.y) / (b.x - a.x);

/** The slope at one end of a segment: level at a peak, else a mean in which the nearer neighbour weighs more. */
function tangent(outer: CurvePoint | undefined, point: CurvePoint, inner: CurvePoint): number {
  const inside = slope(point, inner);
  if (!outer) return inside;
  const outside = slope(outer, point);
  if (inside * outside <= 0) return 0;
  const [near, far] = [Math.abs(inner.x - point.x), Math.abs(outer.x - point.x)];
  return (3 * (near + far)) / ((2 * near + far) / outside + (near + 2 * far) / inside);
}

export const CURVE_COLUMNS = 256;

/** A row for each curve, a column for each of 256 inputs from 0 to 1. */
export type GradeCurveTable = Float32Array;

export function bakeGradeCurves({ curves }: { readonly curves: GradeCurves }): GradeCurveTable {
  const row = (key: GradeCurveKey): readonly number[] =>
    Array.from({ length: CURVE_COLUMNS }, (_, column) => evaluateGradeCurve(curves[key], column / (CURVE_COLUMNS - 1)));
  return Float32Array.from(gradeCurveKeys.flatMap(row));
}
