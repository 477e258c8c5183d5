import { type EffectKind, effectCatalog, isEffectKind } from './effect-catalog.ts';

/** What a channel has before any insert. */
export const coreProcessors = {
  eq: { name: 'Parametric EQ', category: 'EQ' },
  compressor: { name: 'Compressor', category: 'Compressors' },
  gate: { name: 'Gate', category: 'Dynamics' },
} as const;

export type CoreProcessor = keyof typeof coreProcessors;
export type ProcessorKind = EffectKind | CoreProcessor;

export const isCoreProcessor = (key: string): key is CoreProcessor => Object.hasOwn(coreProcessors, key);

/** Without the maker's. */
export const shortName = (kind: ProcessorKind): string =>
  isEffectKind(kind) ? effectCatalog[kind].name.replace('Corvellan ', '') : coreProcessors[kind].name;

export type EffectFamily = 'tone' | 'dynamics' | 'space' | 'character' | 'movement';

const families: readonly (readonly [EffectFamily, readonly ProcessorKind[]])[] = [
  ['tone', ['vocal-tune', 'eq', 'equalizer', 'filter']],
  [
    'dynamics',
    [
      'compressor',
      'gate',
      'limiter',
      'studio-compressor',
      'studio-gate',
      'de-esser',
      'multiband',
      'transient',
      'denoise',
    ],
  ],
  ['space', ['reverb', 'delay', 'ping-pong']],
  ['character', ['saturation', 'exciter', 'bitcrusher', 'gain']],
];

export const effectFamily = (kind: ProcessorKind): EffectFamily =>
  families.find(([, kinds]) => kinds.includes(kind))?.[0] ?? 'movement';
