import { isFlag, isWithin } from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';

export type GradeWheel = {
  /** Red, green, blue; -1 to 1. */
  readonly rgb: readonly [number, number, number];
  /** -1 to 1. */
  readonly master: number;
};

/** 2 to 24 points between 0 and 1, from left to right. */
export type GradeCurve = readonly { readonly x: number; readonly y: number }[];

export type GradeCurveKey =
  'luma' | 'red' | 'green' | 'blue' | 'hueHue' | 'hueSat' | 'hueLuma' | 'lumaSat' | 'satSat' | 'satLuma';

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
  readonly curves: Readonly<Record<GradeCurveKey, GradeCurve>>;
};

const isUnit = isWithin(0, 1);
const isOffset = isWithin(-1, 1);

const ranges = {
  strength: isUnit,
  exposure: isWithin(-4, 4),
  contrast: isWithin(0, 2),
  pivot: isWithin(0.05, 0.95),
  saturation: isWithin(0, 2),
  temperature: isOffset,
  tint: isOffset,
};

const wheelNames = ['lift', 'gamma', 'gain', 'offset'] as const;

/** In the order of the rows that a renderer reads. */
export const gradeCurveKeys: readonly GradeCurveKey[] = [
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
];

/** Fails with a sentence for the operator, the first that applies. */
export function validateColorGrade(value: unknown): asserts value is ColorGrade {
  const grade = asRecord(value);
  const { version, enabled, wheels, curves } = grade;
  const inRange = Object.entries(ranges).every(([name, isInRange]) => isInRange(grade[name]));
  if (version !== 1 || !isFlag(enabled) || !inRange || !isRecord(wheels) || !isRecord(curves)) {
    throw new Refusal('Invalid color grade');
  }
  if (!wheelNames.every((name) => isWheel(wheels[name]))) throw new Refusal('Invalid color wheel');
  for (const key of gradeCurveKeys) {
    const curve = curves[key];
    if (!isCurve(curve)) throw new Refusal('Invalid grading curve');
    if (key.startsWith('hue') && curve[0]?.y !== curve.at(-1)?.y) {
      throw new Refusal('Hue curves must wrap continuously');
    }
  }
}

function isWheel(value: unknown): value is GradeWheel {
  const { rgb, master } = asRecord(value);
  return isOffset(master) && Array.isArray(rgb) && rgb.length === 3 && rgb.every(isOffset);
}

const LEAST_STEP = 0.001;

function isCurve(value: unknown): value is GradeCurve {
  if (!Array.isArray(value) || value.length < 2 || value.length > 24) return false;
  const points = value.map(asRecord);
  return (
    points[0]?.x === 0 &&
    points.at(-1)?.x === 1 &&
    points.every(({ x, y }) => isUnit(x) && isUnit(y)) &&
    points.every(({ x }, index) => index === 0 || Number(x) - Number(points[index - 1]?.x) >= LEAST_STEP)
  );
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
