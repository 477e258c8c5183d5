import type { EffectFamily } from '../model/effect-definition.ts';
import { effectFamily, type ProcessorKind } from '../model/processors.ts';

const tints: Readonly<Record<EffectFamily, string>> = {
  tone: 'var(--tint-1)',
  dynamics: 'var(--tint-5)',
  space: 'var(--tint-3)',
  character: 'var(--tint-6)',
  movement: 'var(--tint-4)',
};

/** Its family's colour. What isn't heard loses it. */
export const tintOf = (kind: ProcessorKind, bypass = false): string =>
  bypass ? 'var(--text-faint)' : tints[effectFamily(kind)];
