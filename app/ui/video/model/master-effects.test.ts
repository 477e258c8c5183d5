/*
 * Checks how master effects are refused, how colour layers stack up, what the bypass reaches and
 * how effect sizes follow the width of the picture. The colour cases bake the active stack into
 * one cube and read a single grey through it, so one number tells both which layers took part and
 * in what order.
 */
import { expect, test } from 'vitest';
import type { MasterColorLayer, MasterEffects } from '../../program/model/effects.ts';
import { defaultColorGrade } from './color-grade.ts';
import { activeColorStack, bakeColorStack } from './color-stack.ts';
import { parseCubeLut } from './cube-file.ts';
import { newMasterEffect } from './effect-catalog.ts';
import { buildMasterEffectFilter } from './effect-filter.ts';
import { sampleLut } from './lut.ts';
import { hasActiveMasterEffects, needsMasterPass, validateMasterEffects } from './master-effects.ts';

const posterize = newMasterEffect('posterize', 'a');

test.each([
  [{ kind: 'sparkle' }, 'Invalid master effect'],
  [{ params: [] }, 'Invalid effect customization'],
  [{ params: { levels: 4.5 } }, 'Invalid effect parameter'],
  [{ params: { levels: 17 } }, 'Invalid effect parameter'],
  [{ params: { radius: 2 } }, 'Invalid effect parameter'],
])('an effect with %j is refused', (change, sentence) => {
  // The same item with 4 levels has to pass first, so that the refusal below can only come from
  // the change.
  validateMasterEffects({ bypass: false, items: [{ ...posterize, params: { levels: 4 } }] });
  expect(() => validateMasterEffects({ bypass: false, items: [{ ...posterize, ...change }] })).toThrow(sentence);
});

/**
 * The red axis runs fastest, so the first two rows are the outputs for black and for full red.
 * Each channel comes out as 1 minus its input: 0.25 gives 0.75.
 */
const negative = parseCubeLut('LUT_3D_SIZE 2\n1 1 1\n0 1 1\n1 0 1\n0 0 1\n1 1 0\n0 1 0\n1 0 0\n0 0 0', 'Negative');
const darker = { ...defaultColorGrade(), exposure: -1 };
const table: MasterColorLayer = { id: 'a', name: '', enabled: true, kind: 'lut', lut: negative };
const grade: MasterColorLayer = { id: 'b', name: '', enabled: true, kind: 'grade', colorGrade: darker };

// Table before grade: 0.25, 0.75, then halved to 0.375. Grade before table: 0.25, 0.125, then
// 0.875. At strength 0.5 the table goes only half the way from 0.25 to 0.75, which is 0.5.
test.each<[string, Partial<MasterEffects>, number]>([
  ['the upper layer comes first', { colorLayers: [table, grade] }, 0.375],
  ['also the other way round', { colorLayers: [grade, table] }, 0.875],
  ['an older project’s table stands above all', { lut: negative, colorLayers: [grade] }, 0.375],
  ['a layer that is off is passed over', { colorLayers: [{ ...table, enabled: false }, grade] }, 0.125],
  ['a table counts by its strength', { lut: { ...negative, strength: 0.5 } }, 0.5],
])('%s', (_, colors, wanted) => {
  const baked = bakeColorStack(activeColorStack({ bypass: false, items: [], ...colors }));
  expect(sampleLut(baked, [0.25, 0.25, 0.25])[1]).toBeCloseTo(wanted);
});

test('“Bypass all” leaves the colors on', () => {
  const bypassed = { bypass: true, items: [posterize] };
  expect([hasActiveMasterEffects(bypassed), needsMasterPass(bypassed)]).toEqual([false, false]);
  expect(needsMasterPass({ ...bypassed, colorLayers: [table] })).toBe(true);
});

test('a monitor of a quarter the width gets a quarter of each length, and noise four times as dense', () => {
  const effects = { bypass: false, items: [newMasterEffect('wave', 'a')] };
  const [noise, displacement] = buildMasterEffectFilter(effects, { width: 480, height: 270 }, 0);
  expect(noise?.attributes.baseFrequency).toBe('0.016 0.048');
  expect(displacement?.attributes.scale).toBe(39 / 4);
});
