import { expect, test } from 'vitest';
import { newBuiltinInsert } from '../../effects/model/builtin-insert.ts';
import { effectCatalog, isEffectKind } from '../../effects/model/effect-catalog.ts';
import { validateStreamStereoInserts } from './stereo-inserts.ts';

const reverb = newBuiltinInsert('reverb', () => 'room');
const denoise = newBuiltinInsert('denoise', () => 'hum');
const profile = { version: 1, rate: 48_000, power: Array(1025).fill(0) };
const plugin = { path: 'Room.vst3', classId: 'aF'.repeat(16), name: 'Room', state: { component: [0, 255] } };
const withEffects = (...effects: object[]) => ({ effects, plugins: [] });
const withPlugins = (...plugins: object[]) => ({ effects: [], plugins });

test('every effect passes as it is made, and so does one from before its optional knobs', () => {
  const made = Object.keys(effectCatalog)
    .filter(isEffectKind)
    .map((kind) => newBuiltinInsert(kind, () => kind));
  const older = { ...reverb, values: { time: 6, tone: 500, mix: 1 } };
  for (const effect of [...made, older, { ...denoise, profile }]) {
    expect(() => validateStreamStereoInserts({ effects: [effect], plugins: [plugin] })).not.toThrow();
  }
});

test.each([
  ['Invalid streaming stereo inserts', null],
  ['Maximum 16 additional built-in inserts per strip', { plugins: [] }],
  ['Invalid built-in effect', withEffects(reverb, reverb)],
  ['Invalid built-in effect', withEffects({ ...reverb, kind: 'constructor' })],
  ['Invalid built-in effect parameter', withEffects({ ...reverb, values: { time: 6.1 } })],
  ['Invalid built-in effect parameter', withEffects({ ...reverb, values: { toString: 1 } })],
  ['Noise profile belongs to Denoise', withEffects({ ...reverb, profile })],
  ['Invalid learned noise profile', withEffects({ ...denoise, profile: { ...profile, power: [0] } })],
  ['Missing built-in parameter', withEffects({ ...reverb, values: { time: 1 } })],
  ['Invalid VST3 chain', { effects: [] }],
  ['Invalid VST3 chain', withPlugins(...Array(9).fill(plugin))],
  ['Invalid VST3 insert', withPlugins({ ...plugin, classId: 'x' })],
  ['Invalid VST3 state', withPlugins({ ...plugin, state: { component: [256] } })],
  ['Invalid VST3 state', withPlugins({ ...plugin, state: { other: [] } })],
])('%s, case %#', (message, snapshot) => {
  expect(() => validateStreamStereoInserts(snapshot)).toThrow(expect.objectContaining({ message }));
});
