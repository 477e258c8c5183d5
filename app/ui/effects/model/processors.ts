/*
 * Describes the processors that a channel has from the start, and lets callers look up names and
 * families for these and the catalogue's effects alike. A kind is first tried in the catalogue,
 * then taken as one of these.
 */
import { gainToDb } from '../../../shared/decibels.ts';
import { type EffectKind, effectCatalog, isEffectKind } from './effect-catalog.ts';
import type { EffectFamily } from './effect-definition.ts';
import { compressed, type EffectSketch } from './effect-sketch.ts';

type Values<Key extends string> = Readonly<Record<Key, number>>;

/** What a channel has before any insert. */
export const coreProcessors = {
  eq: { name: 'Parametric EQ', category: 'EQ', family: 'tone' },
  compressor: {
    name: 'Compressor',
    category: 'Compressors',
    family: 'dynamics',
    sketch: {
      view: 'decibels',
      // The stored key is makeupGain, but the shared curve calls it makeup; the other three pass
      // through as they are.
      line: ({ makeupGain, ...curve }, level) => compressed({ ...curve, makeup: makeupGain }, level),
    } satisfies EffectSketch<Values<'threshold' | 'ratio' | 'knee' | 'makeupGain'>>,
  },
  gate: {
    name: 'Gate',
    category: 'Dynamics',
    family: 'dynamics',
    sketch: {
      view: 'decibels',
      // Below the threshold the range applies in full, with no slope; a level exactly on it passes
      // unchanged.
      line: ({ threshold, range }, level) => (level < threshold ? gainToDb(range) : 0),
    } satisfies EffectSketch<Values<'threshold' | 'range'>>,
  },
} as const;

export type CoreProcessor = keyof typeof coreProcessors;
export type ProcessorKind = EffectKind | CoreProcessor;

/**
 * Only own keys count, so an inherited name such as 'toString' is no processor.
 */
export const isCoreProcessor = (key: string): key is CoreProcessor => Object.hasOwn(coreProcessors, key);

const definitionOf = (kind: ProcessorKind) => (isEffectKind(kind) ? effectCatalog[kind] : coreProcessors[kind]);

/** Without the maker's. */
export const shortName = (kind: ProcessorKind): string => definitionOf(kind).name.replace('Corvellan ', '');

export const effectFamily = (kind: ProcessorKind): EffectFamily => definitionOf(kind).family;
