import type { EffectPlace } from './effect-definition.ts';
import type { EffectParameters } from './effect-parameter.ts';
import { spaceEffects } from './space-effects.ts';
import { studioEffects } from './studio-effects.ts';
import { toneEffects } from './tone-effects.ts';

/** The program's own effects, in the order in which they are offered. */
export const effectCatalog = { ...spaceEffects, ...toneEffects, ...studioEffects };

export type EffectKind = keyof typeof effectCatalog;

export const isEffectKind = (value: unknown): value is EffectKind =>
  typeof value === 'string' && Object.hasOwn(effectCatalog, value);

/** Those that run there. Each place has a table of how they are made, and the compiler misses whoever isn't in it. */
export type EffectKindOn<Place extends EffectPlace> = {
  [Kind in EffectKind]: (typeof effectCatalog)[Kind]['runsOn'] extends Place ? Kind : never;
}[EffectKind];

/** Every parameter of the kind, by its key. */
export type ValuesOf<Kind extends EffectKind> = Readonly<
  Record<keyof (typeof effectCatalog)[Kind]['parameters'], number>
>;

export const parametersOf = (kind: EffectKind): EffectParameters => effectCatalog[kind].parameters;
