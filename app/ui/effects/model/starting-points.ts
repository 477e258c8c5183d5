import { type EffectValues, effectValues } from './builtin-insert.ts';
import { type EffectKind, effectCatalog, parametersOf } from './effect-catalog.ts';

/** Whole settings by name: choosing one takes everything that it doesn't name back to its default. */
export function startingPoints(kind: EffectKind): Readonly<Record<string, EffectValues>> {
  const { mix } = parametersOf(kind);
  const byMix = mix && { Subtle: { mix: Math.min(mix.value, 0.15) }, 'Full effect': { mix: mix.max } };
  const points: Readonly<Record<string, EffectValues>> = {
    Default: {},
    ...(effectCatalog[kind].startingPoints ?? byMix),
  };
  return Object.fromEntries(Object.entries(points).map(([name, values]) => [name, effectValues({ kind, values })]));
}
