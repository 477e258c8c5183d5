import { isFlag, isOneOf, isText, isWithin } from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { MasterEffects } from '../../program/model/effects.ts';
import { validateColorGrade } from './color-grade.ts';
import { validateLut } from './lut.ts';

const MOST_ITEMS = 6;
/** The table and the grade beneath them count too. */
const MOST_COLOR_LAYERS = 8;

const present = (value: unknown): boolean => value !== undefined && value !== null;

const isId = (value: unknown, known: Set<unknown>): boolean => {
  if (!isText(value) || value === '' || value.length > 100 || known.has(value)) return false;
  known.add(value);
  return true;
};

/** Fails with a sentence for the operator, the first that applies. */
export function validateMasterEffects(value: unknown): asserts value is MasterEffects {
  const { bypass, items, lut, colorGrade, colorLayers } = asRecord(value);
  if (!isFlag(bypass) || !Array.isArray(items) || items.length > MOST_ITEMS) {
    throw new Refusal('Invalid master effects');
  }
  if (present(lut)) validateLut(lut);
  if (present(colorGrade)) validateColorGrade(colorGrade);
  if (present(colorLayers)) {
    validateMasterColorLayers(colorLayers);
    const count = colorLayers.length + Number(present(lut)) + Number(present(colorGrade));
    if (count > MOST_COLOR_LAYERS) throw new Refusal('Too many master color layers');
  }
  const ids = new Set();
  for (const { id, kind, enabled, amount, speed, color, params } of items.map(asRecord)) {
    const sound =
      isId(id, ids) &&
      isText(kind) &&
      isFlag(enabled) &&
      isWithin(0, 1)(amount) &&
      isWithin(0, 2)(speed) &&
      isText(color) &&
      /^#[0-9a-f]{6}$/i.test(color);
    if (!sound) throw new Refusal('Invalid master effect');
    if (params !== undefined && !isRecord(params)) throw new Refusal('Invalid effect customization');
  }
}

export function validateMasterColorLayers(value: unknown): asserts value is readonly unknown[] {
  if (!Array.isArray(value) || value.length > MOST_COLOR_LAYERS) {
    throw new Refusal('Up to eight master color layers are supported');
  }
  const ids = new Set();
  for (const { id, name, enabled, kind, lut, colorGrade } of value.map(asRecord)) {
    const sound =
      isId(id, ids) && isText(name) && name.length <= 100 && isFlag(enabled) && isOneOf(['grade', 'lut'])(kind);
    if (!sound) throw new Refusal('Invalid master color layer');
    if (kind === 'grade') {
      if (present(lut)) throw new Refusal('Invalid grade layer');
      if (present(colorGrade)) validateColorGrade(colorGrade);
    } else {
      if (present(colorGrade)) throw new Refusal('Invalid LUT layer');
      if (present(lut)) validateLut(lut);
    }
  }
}
