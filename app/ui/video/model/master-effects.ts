/*
 * Checks the master effects that come in as unknown data, and answers which of their parts change
 * the picture. Validation goes from the loose frame to the single fields, since each kind of fault
 * has its own sentence and the first one found is thrown. The questions about activity all rest on
 * two lists: the active items, which the bypass empties, and the colour stack, which it does not
 * touch. They expect effects of a sound shape and change nothing in them.
 */
import {
  growingAs,
  isAnyList,
  isAnything,
  isFlag,
  isListOf,
  isOneOf,
  isRecordOf,
  isText,
  isTextLike,
  isTextUpTo,
  isWholeWithin,
  isWithin,
} from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { MasterColorLayer, MasterEffectItem, MasterEffects } from '../../program/model/effects.ts';
import { isColorGradeActive, isGradeFrame, validateColorGrade } from './color-grade.ts';
import { animatedKinds, isMasterEffectKind, masterEffectParameters } from './effect-catalog.ts';
import { cubeOf, isLut, validateLut } from './lut.ts';

export const MOST_ITEMS = 6;
/** The table and the grade beneath them count too. */
export const MOST_COLOR_LAYERS = 8;

/**
 * A field set to null counts as absent: it is neither validated nor counted towards the limit.
 */
const present = (value: unknown): boolean => value !== undefined && value !== null;

/**
 * Adds the id to `known` when it passes, so asking twice about one id fails the second time. Each
 * list brings its own set; an item and a colour layer may therefore share an id.
 */
const isId = (value: unknown, known: Set<unknown>): boolean => {
  if (!isText(value) || value === '' || value.length > 100 || known.has(value)) return false;
  known.add(value);
  return true;
};

/**
 * `params` is let through here because validateMasterEffects has separate sentences for it.
 */
const isItem = isRecordOf<MasterEffectItem>({
  id: isText,
  kind: isMasterEffectKind,
  enabled: isFlag,
  amount: isWithin(0, 1),
  speed: isWithin(0, 2),
  color: isTextLike(/^#[0-9a-f]{6}$/i),
  params: isAnything,
});

const colors = { lut: growingAs(isAnything, isLut), colorGrade: growingAs(isAnything, isGradeFrame) };

/**
 * Lets a layer carry both a table and a grade; whether they fit its kind is decided in
 * validateMasterColorLayers.
 */
const isColorLayer = isRecordOf<
  Pick<MasterColorLayer, 'id' | 'name' | 'enabled' | 'kind'> & Pick<MasterEffects, 'lut' | 'colorGrade'>
>({ id: isText, name: isTextUpTo(100), enabled: isFlag, kind: isOneOf(['grade', 'lut']), ...colors });

/** Items and colours have sentences of their own. */
export const isMasterEffectsFrame = isRecordOf<MasterEffects>({
  bypass: isFlag,
  items: growingAs(isAnyList, isListOf(isItem)),
  ...colors,
  colorLayers: growingAs(isAnything, isListOf(isColorLayer)),
});

/** Fails with a sentence for the operator, the first that applies. */
export function validateMasterEffects(value: unknown): asserts value is MasterEffects {
  if (!isMasterEffectsFrame(value) || value.items.length > MOST_ITEMS) throw new Refusal('Invalid master effects');
  const { items, lut, colorGrade, colorLayers } = value;
  if (present(lut)) validateLut(lut);
  if (present(colorGrade)) validateColorGrade(colorGrade);
  if (present(colorLayers)) {
    validateMasterColorLayers(colorLayers);
    // The list alone may hold eight layers, but the two fields beside it take up places: seven
    // layers with a table and a grade make nine, and are refused.
    const count = colorLayers.length + Number(present(lut)) + Number(present(colorGrade));
    if (count > MOST_COLOR_LAYERS) throw new Refusal('Too many master color layers');
  }
  const ids = new Set();
  for (const item of items) {
    if (!isItem(item) || !isId(item.id, ids)) throw new Refusal('Invalid master effect');
    const { kind, params } = item;
    if (params !== undefined && !isRecord(params)) throw new Refusal('Invalid effect customization');
    for (const [key, given] of Object.entries(asRecord(params))) {
      const parameter = masterEffectParameters[kind].find((one) => one.key === key);
      // A parameter with step 1 takes whole numbers only, so 4.5 levels fail although they lie
      // within the range. A key that the kind does not have finds no parameter, leaves this
      // undefined and is refused by the next line.
      const isInRange = parameter && (parameter.step === 1 ? isWholeWithin : isWithin)(parameter.min, parameter.max);
      if (!isInRange?.(given)) throw new Refusal('Invalid effect parameter');
    }
  }
}

/**
 * Also stands alone, for a list without the effects around it; that is why it checks the length
 * itself. The assertion promises no more than an array, so callers get no layer type from it.
 */
export function validateMasterColorLayers(value: unknown): asserts value is readonly unknown[] {
  if (!Array.isArray(value) || value.length > MOST_COLOR_LAYERS) {
    throw new Refusal('Up to eight master color layers are supported');
  }
  const ids = new Set();
  for (const layer of value) {
    if (!isColorLayer(layer) || !isId(layer.id, ids)) throw new Refusal('Invalid master color layer');
    // A layer must not carry the setting of the other kind, but it may lack its own. A table layer
    // without a table is valid and simply inactive.
    const { kind, lut, colorGrade } = layer;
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
  // An amount of 0 counts as off, like a cleared `enabled`.
  return bypass ? [] : items.filter(({ enabled, amount }) => enabled && amount > 0);
}

export const hasActiveMasterEffects = (effects: MasterEffects): boolean => activeItems(effects).length > 0;

/**
 * An effect of an animated kind at speed 0 stands still and does not count.
 */
export const hasAnimatedMasterEffects = (effects: MasterEffects): boolean =>
  activeItems(effects).some(({ kind, speed }) => speed > 0 && animatedKinds.includes(kind));

export function isMasterColorLayerActive(layer: MasterColorLayer): boolean {
  if (!layer.enabled) return false;
  // cubeOf gives nothing for a table that is missing, unsound, switched off or at strength 0, so
  // the layer's own switch is not the only one that matters.
  return layer.kind === 'grade' ? isColorGradeActive(layer.colorGrade) : cubeOf(layer.lut) !== undefined;
}

/** From the top, which sees the picture first. Older projects have one table and one grade outside the list. */
export function colorStackOf({ lut, colorGrade, colorLayers }: MasterEffects): readonly MasterColorLayer[] {
  // The order is the order of work: table, grade, then the list. The two outer settings get fixed
  // ids and count as enabled, so that callers can treat them like any other layer.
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
  // Leaves out `lut` and `colorGrade` on purpose: a stack from colorStackOf already holds them as
  // layers, and keeping the fields would apply them twice.
  return { bypass, items, colorLayers };
}

const hasActiveLayer = (effects: MasterEffects, kind: MasterColorLayer['kind']): boolean =>
  colorStackOf(effects).some((layer) => layer.kind === kind && isMasterColorLayerActive(layer));

export const hasActiveMasterLut = (effects: MasterEffects): boolean => hasActiveLayer(effects, 'lut');
export const hasActiveMasterGrade = (effects: MasterEffects): boolean => hasActiveLayer(effects, 'grade');

/**
 * Does not look at `bypass`, so colours keep the pass running while the effects are bypassed.
 */
export const needsMasterColorPass = (effects: MasterEffects): boolean =>
  colorStackOf(effects).some(isMasterColorLayerActive);

export const needsMasterPass = (effects: MasterEffects): boolean =>
  hasActiveMasterEffects(effects) || needsMasterColorPass(effects);
