import {
  growingAs,
  isAnyList,
  isAnything,
  isFlag,
  isRecordOf,
  isTextUpTo,
  isWholeWithin,
  isWithin,
} from '../../../shared/check.ts';
import { clamp } from '../../../shared/clamp.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { eachChannel, type Rgb } from './rgb.ts';

/** A colour lookup table: a cube of output colours. Large, so it is compared and copied by reference. */
export type Lut3D = {
  readonly name: string;
  /** Points an axis, 2 to 65. */
  readonly size: number;
  /** Red, green, blue of each point; the red axis runs fastest. */
  readonly values: readonly number[];
  readonly domainMin: Rgb;
  readonly domainMax: Rgb;
  readonly enabled: boolean;
  /** 0 to 1. */
  readonly strength: number;
};

const LARGEST_VALUE = 65_504;

const isSpan = (min: unknown, max: unknown): boolean => {
  if (!Array.isArray(min) || !Array.isArray(max) || min.length !== 3 || max.length !== 3) return false;
  // Renderers hold the bounds as 32-bit numbers.
  const low = min.map((bound) => Math.fround(bound));
  const high = max.map((bound) => Math.fround(bound));
  return (
    [...min, ...max, ...low, ...high].every(Number.isFinite) &&
    low.every((bound, channel) => bound < (high[channel] ?? bound))
  );
};

/** Renderers ask with every frame, and a table is never changed in place: each is walked once. `null`: it is unsound. */
const tables = new WeakMap<readonly unknown[], Float32Array | null>();

function tableOf(values: readonly unknown[]): Float32Array | null {
  const known = tables.get(values);
  if (known !== undefined) return known;
  const table = readTable(values);
  tables.set(values, table);
  return table;
}

/** In one loop: a call for each of near a million numbers would hold up the page. */
function readTable(values: readonly unknown[]): Float32Array | null {
  const table = new Float32Array(values.length);
  for (let at = 0; at < values.length; at += 1) {
    const value = values[at];
    if (typeof value !== 'number' || !(Math.abs(value) <= LARGEST_VALUE)) return null;
    table[at] = value;
  }
  return table;
}

const isLutFrame = isRecordOf<Lut3D>({
  name: isTextUpTo(160),
  size: isWholeWithin(2, 65),
  values: isAnyList,
  domainMin: isAnything,
  domainMax: isAnything,
  enabled: isFlag,
  strength: isWithin(0, 1),
});

export const isLut = growingAs(
  (value): value is Lut3D =>
    isLutFrame(value) &&
    value.values.length === value.size ** 3 * 3 &&
    tableOf(value.values) !== null &&
    isSpan(value.domainMin, value.domainMax),
  isLutFrame,
);

export function validateLut(value: unknown): Lut3D {
  if (!isLut(value)) throw new Refusal('Invalid or unsupported 3D LUT');
  return value;
}

/** A LUT as renderers hold it, and as it passes between threads. */
export type Cube = Pick<Lut3D, 'size' | 'domainMin' | 'domainMax' | 'strength'> & { readonly table: Float32Array };

/** Nothing for a LUT that leaves the picture as it is. */
export function cubeOf(lut: Lut3D | undefined): Cube | undefined {
  if (!isLut(lut) || !lut.enabled || lut.strength === 0) return undefined;
  const { size, domainMin, domainMax, strength, values } = lut;
  const table = tableOf(values);
  return table ? { size, domainMin, domainMax, strength, table } : undefined;
}

/** One colour through a LUT: between the eight points around it, as the shader does it. */
export function sampleLut({ size, domainMin, domainMax, strength, table }: Cube, color: Rgb): Rgb {
  const place = eachChannel((c) => clamp((color[c] - domainMin[c]) / (domainMax[c] - domainMin[c]), 0, 1) * (size - 1));
  const low = eachChannel((c) => Math.min(size - 2, Math.floor(place[c])));
  const between = (from: number, to: number, c: 0 | 1 | 2): number => from + (to - from) * (place[c] - low[c]);
  const [green, blue] = [3 * size, 3 * size * size];
  const alongRed = (at: number): number => between(table[at] ?? 0, table[at + 3] ?? 0, 0);
  const alongGreen = (at: number): number => between(alongRed(at), alongRed(at + green), 1);
  const corner = 3 * low[0] + green * low[1] + blue * low[2];
  return eachChannel((c) => {
    const found = between(alongGreen(corner + c), alongGreen(corner + c + blue), 2);
    return color[c] + (found - color[c]) * strength;
  });
}
