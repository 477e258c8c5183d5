import { isFlag, isText, isWithin } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';

/** A colour lookup table: a cube of output colours. Large, so it is compared and copied by reference. */
export type Lut3D = {
  readonly name: string;
  /** Points an axis, 2 to 65. */
  readonly size: number;
  /** Red, green, blue of each point; the red axis runs fastest. */
  readonly values: readonly number[];
  readonly domainMin: readonly [number, number, number];
  readonly domainMax: readonly [number, number, number];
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

export function validateLut(value: unknown): Lut3D {
  const { name, size, values, domainMin, domainMax, enabled, strength } = asRecord(value);
  const sound =
    isText(name) &&
    name.length <= 160 &&
    Number.isInteger(size) &&
    isWithin(2, 65)(size) &&
    Array.isArray(values) &&
    values.length === size ** 3 * 3 &&
    values.every(isWithin(-LARGEST_VALUE, LARGEST_VALUE)) &&
    isSpan(domainMin, domainMax) &&
    isFlag(enabled) &&
    isWithin(0, 1)(strength);
  if (!sound) throw new Refusal('Invalid or unsupported 3D LUT');
  return value as Lut3D;
}
