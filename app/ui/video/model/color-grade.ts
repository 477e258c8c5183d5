import { growingAs, isFlag, isListOf, isOneOf, isRecordLike, isRecordOf, isWithin } from '../../../shared/check.ts';
import { clamp } from '../../../shared/clamp.ts';
import { isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import {
  type CurvePoint,
  type GradeCurve,
  type GradeCurves,
  gradeCurveKeys,
  identityCurves,
  isIdentityCurve,
  LEAST_STEP,
  MOST_POINTS,
} from './grade-curves.ts';

export type GradeWheel = {
  /** Red, green, blue; -1 to 1. */
  readonly rgb: readonly [number, number, number];
  /** -1 to 1. */
  readonly master: number;
};

/** How the colours of a picture are changed. */
export type ColorGrade = {
  readonly version: 1;
  readonly enabled: boolean;
  /** 0 to 1. */
  readonly strength: number;
  /** Stops, -4 to 4. */
  readonly exposure: number;
  /** 0 to 2. */
  readonly contrast: number;
  /** 0.05 to 0.95. */
  readonly pivot: number;
  /** 0 to 2. */
  readonly saturation: number;
  /** -1 to 1. */
  readonly temperature: number;
  /** -1 to 1. */
  readonly tint: number;
  readonly wheels: Readonly<Record<'lift' | 'gamma' | 'gain' | 'offset', GradeWheel>>;
  readonly curves: GradeCurves;
};

const isUnit = isWithin(0, 1);
const isOffset = isWithin(-1, 1);

const isWheel = isRecordOf<GradeWheel>({
  rgb: (value): value is GradeWheel['rgb'] => Array.isArray(value) && value.length === 3 && value.every(isOffset),
  master: isOffset,
});

const isWheels = isRecordOf<ColorGrade['wheels']>({ lift: isWheel, gamma: isWheel, gain: isWheel, offset: isWheel });

const isCurvePoints = isListOf(isRecordOf<CurvePoint>({ x: isUnit, y: isUnit }));

/** A point that was dragged against its neighbour stands a step from it, less what rounding takes. */
const ROUNDING = 1e-9;

const isCurve = growingAs(
  (value): value is GradeCurve =>
    isCurvePoints(value) &&
    value.length >= 2 &&
    value.length <= MOST_POINTS &&
    value[0]?.x === 0 &&
    value.at(-1)?.x === 1 &&
    value.every(({ x }, index) => index === 0 || x - Number(value[index - 1]?.x) >= LEAST_STEP - ROUNDING),
  isCurvePoints,
);

const isCurves = isRecordOf<GradeCurves>({
  luma: isCurve,
  red: isCurve,
  green: isCurve,
  blue: isCurve,
  hueHue: isCurve,
  hueSat: isCurve,
  hueLuma: isCurve,
  lumaSat: isCurve,
  satSat: isCurve,
  satLuma: isCurve,
});

/** Wheels and curves have sentences of their own. */
export const isGradeFrame = isRecordOf<ColorGrade>({
  version: isOneOf([1]),
  enabled: isFlag,
  strength: isUnit,
  exposure: isWithin(-4, 4),
  contrast: isWithin(0, 2),
  pivot: isWithin(0.05, 0.95),
  saturation: isWithin(0, 2),
  temperature: isOffset,
  tint: isOffset,
  wheels: isRecordLike(isWheels),
  curves: isRecordLike(isCurves),
});

export const wheelNames = ['lift', 'gamma', 'gain', 'offset'] as const;

/** Each wheel at its centre, each curve as it changes nothing. */
export function defaultColorGrade(): ColorGrade {
  const wheel = (): GradeWheel => ({ rgb: [0, 0, 0], master: 0 });
  return {
    version: 1,
    enabled: true,
    strength: 1,
    exposure: 0,
    contrast: 1,
    pivot: 0.5,
    saturation: 1,
    temperature: 0,
    tint: 0,
    wheels: { lift: wheel(), gamma: wheel(), gain: wheel(), offset: wheel() },
    curves: identityCurves(),
  };
}

export function clampGradeValue(value: number, minimum = 0, maximum = 1): number {
  return clamp(value, minimum, maximum);
}

/** The offsets of red, green and blue for a point of a wheel. Outside the wheel its edge counts. */
export function wheelPointToRgb(x: number, y: number): GradeWheel['rgb'] {
  const [radius, angle] = [Math.min(1, Math.hypot(x, y)), Math.atan2(y, x)];
  const offset = (thirds: number): number => radius * Math.cos(angle - (thirds * 2 * Math.PI) / 3);
  return [offset(0), offset(1), offset(2)];
}

export function rgbToWheelPoint([red, green, blue]: GradeWheel['rgb']): { readonly x: number; readonly y: number } {
  return { x: (2 * red - green - blue) / 3, y: (green - blue) / Math.sqrt(3) };
}

/** Renderers ask with every frame. A grade is never changed in place, so its answer stays true. */
const gradeActiveCache = new WeakMap<object, boolean>();

/** Whether a value is a grade that changes the picture. */
export function isColorGradeActive(value: unknown): value is ColorGrade {
  if (!isRecord(value)) return false;
  const known = gradeActiveCache.get(value);
  if (known !== undefined) return known;
  try {
    validateColorGrade(value);
  } catch {
    return false;
  }
  const isActive = value.enabled && value.strength > 0 && changesColors(value);
  gradeActiveCache.set(value, isActive);
  return isActive;
}

/** What an editor shows: a grade that can't be read changes nothing, and so it is shown. */
export function readColorGrade(value: unknown): ColorGrade {
  try {
    validateColorGrade(value);
    return value;
  } catch {
    return defaultColorGrade();
  }
}

/** The pivot isn't asked: it only tells around what the contrast changes. */
function changesColors({ exposure, contrast, saturation, temperature, tint, wheels, curves }: ColorGrade): boolean {
  const turned = wheelNames.flatMap((name) => [...wheels[name].rgb, wheels[name].master]);
  return (
    [exposure, contrast - 1, saturation - 1, temperature, tint, ...turned].some((change) => change !== 0) ||
    gradeCurveKeys.some((key) => !isIdentityCurve(key, curves[key]))
  );
}

/** Fails with a sentence for the operator, the first that applies. */
export function validateColorGrade(value: unknown): asserts value is ColorGrade {
  if (!isGradeFrame(value)) throw new Refusal('Invalid color grade');
  if (!isWheels(value.wheels)) throw new Refusal('Invalid color wheel');
  for (const key of gradeCurveKeys) {
    const curve: unknown = value.curves[key];
    if (!isCurve(curve)) throw new Refusal('Invalid grading curve');
    if (key.startsWith('hue') && curve[0]?.y !== curve.at(-1)?.y) {
      throw new Refusal('Hue curves must wrap continuously');
    }
  }
}

const DEEPEST = 40;
const MOST_OBJECTS = 100_000;

/** Checks every grade inside a larger record. */
export function validateGradeContainer(container: unknown): void {
  const seen = new Set<object>();

  function walk(value: unknown, depth: number): void {
    if (typeof value !== 'object' || value === null || seen.has(value)) return;
    if (depth > DEEPEST || seen.size >= MOST_OBJECTS) throw new Refusal('Oversized grading container');
    seen.add(value);
    for (const [name, part] of Object.entries(value)) {
      if (name === 'colorGrade' || name === 'cameraGrade') {
        if (part !== undefined && part !== null) validateColorGrade(part);
      } else if (name !== 'values') {
        // The numbers of a lookup table stand under this name: hundreds of thousands, and no grade among them.
        walk(part, depth + 1);
      }
    }
  }
  walk(container, 0);
}
