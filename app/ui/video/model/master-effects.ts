import { isFlag, isOneOf, isText, isWholeWithin, isWithin } from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { MasterColorLayer, MasterEffectItem, MasterEffects } from '../../program/model/effects.ts';
import { isColorGradeActive, validateColorGrade } from './color-grade.ts';
import { animatedKinds, isMasterEffectKind, masterEffectParameters } from './effect-catalog.ts';
import { cubeOf, validateLut } from './lut.ts';

export const MOST_ITEMS = 6;
/** The table and the grade beneath them count too. */
export const MOST_COLOR_LAYERS = 8;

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
      isMasterEffectKind(kind) &&
      isFlag(enabled) &&
      isWithin(0, 1)(amount) &&
      isWithin(0, 2)(speed) &&
      isText(color) &&
      /^#[0-9a-f]{6}$/i.test(color);
    if (!sound) throw new Refusal('Invalid master effect');
    if (params !== undefined && !isRecord(params)) throw new Refusal('Invalid effect customization');
    for (const [key, given] of Object.entries(asRecord(params))) {
      const parameter = masterEffectParameters[kind].find((one) => one.key === key);
      const isInRange = parameter && (parameter.step === 1 ? isWholeWithin : isWithin)(parameter.min, parameter.max);
      if (!isInRange?.(given)) throw new Refusal('Invalid effect parameter');
    }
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

/** Those that change the picture, in their order. */
export function activeItems({ bypass, items }: MasterEffects): readonly MasterEffectItem[] {
  return bypass ? [] : items.filter(({ enabled, amount }) => enabled && amount > 0);
}

export const hasActiveMasterEffects = (effects: MasterEffects): boolean => activeItems(effects).length > 0;

export const hasAnimatedMasterEffects = (effects: MasterEffects): boolean =>
  activeItems(effects).some(({ kind, speed }) => speed > 0 && animatedKinds.includes(kind));

export function isMasterColorLayerActive(layer: MasterColorLayer): boolean {
  if (!layer.enabled) return false;
  return layer.kind === 'grade' ? isColorGradeActive(layer.colorGrade) : cubeOf(layer.lut) !== undefined;
}

/** From the top, which sees the picture first. Older projects have one table and one grade outside the list. */
export function colorStackOf({ lut, colorGrade, colorLayers }: MasterEffects): readonly MasterColorLayer[] {
  return [
    ...(lut ? [{ id: 'base-lut', name: 'Original LUT', enabled: true, kind: 'lut', lut } as const] : []),
    ...(colorGrade
      ? [{ id: 'base-grade', name: 'Original grade', enabled: true, kind: 'grade', colorGrade } as const]
      : []),
    ...(colorLayers ?? []),
  ];
}

export function withColorStack(
  { bypass, items }: MasterEffects,
  colorLayers: readonly MasterColorLayer[],
): MasterEffects {
  return { bypass, items, colorLayers };
}

const hasActiveLayer = (effects: MasterEffects, kind: MasterColorLayer['kind']): boolean =>
  colorStackOf(effects).some((layer) => layer.kind === kind && isMasterColorLayerActive(layer));

export const hasActiveMasterLut = (effects: MasterEffects): boolean => hasActiveLayer(effects, 'lut');
export const hasActiveMasterGrade = (effects: MasterEffects): boolean => hasActiveLayer(effects, 'grade');

export const needsMasterColorPass = (effects: MasterEffects): boolean =>
  colorStackOf(effects).some(isMasterColorLayerActive);

export const needsMasterPass = (effects: MasterEffects): boolean =>
  hasActiveMasterEffects(effects) || needsMasterColorPass(effects);
