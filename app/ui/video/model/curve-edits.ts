import { clamp } from '../../../shared/clamp.ts';
import { type CurvePoint, type GradeCurve, type GradeCurveKey, LEAST_STEP, MOST_POINTS } from './grade-curves.ts';

export const isHueCurve = (key: GradeCurveKey): boolean => key.startsWith('hue');

export const isEndOf = (curve: GradeCurve, index: number): boolean => index === 0 || index === curve.length - 1;

/** The ends stay at the edges, and no point passes a neighbour. Hue goes round: there the two ends move as one. */
export function withPointAt(key: GradeCurveKey, curve: GradeCurve, index: number, wanted: CurvePoint): GradeCurve {
  const y = clamp(wanted.y, 0, 1);
  const movesBothEnds = isHueCurve(key) && isEndOf(curve, index);
  return curve.map((point, at) => {
    if (at !== index) return movesBothEnds && isEndOf(curve, at) ? { ...point, y } : point;
    const [before, after] = [curve[at - 1], curve[at + 1]];
    return { x: before && after ? clamp(wanted.x, before.x + LEAST_STEP, after.x - LEAST_STEP) : point.x, y };
  });
}

/** Nothing where the curve is full, or a point stands there already. */
export function withNewPoint(
  curve: GradeCurve,
  wanted: CurvePoint,
): { readonly curve: GradeCurve; readonly index: number } | undefined {
  const point = { x: clamp(wanted.x, 0.002, 0.998), y: clamp(wanted.y, 0, 1) };
  const index = curve.findIndex(({ x }) => x > point.x);
  const isNear = ({ x }: CurvePoint, at: number): boolean => !isEndOf(curve, at) && Math.abs(x - point.x) < 0.005;
  if (curve.length >= MOST_POINTS || curve.some(isNear)) return undefined;
  return { curve: curve.toSpliced(index, 0, point), index };
}
