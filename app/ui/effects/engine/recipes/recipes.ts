import type { EffectValues } from '../../model/builtin-insert.ts';
import type { EffectKind, EffectKindOn } from '../../model/effect-catalog.ts';
import type { Patch } from '../patch.ts';
import { bitcrusher, exciter, gain, plainLimiter, saturation, stereoWidth } from './character.ts';
import { autoPan, chorus, phaser, tremolo } from './movement.ts';
import type { Recipe } from './recipe.ts';
import { delay, pingPong, reverb } from './space.ts';
import { equalizer, filter } from './tone.ts';

type Recipes = { readonly [Kind in EffectKindOn<'nodes'>]: Recipe<Kind> };
/** Of effects that have a processor: what stands in while it isn't there. Without one the sound passes unchanged. */
type StandIns = { readonly [Kind in Exclude<EffectKind, keyof Recipes>]?: Recipe<Kind> };

const recipes: Recipes & StandIns = {
  reverb,
  delay,
  'ping-pong': pingPong,
  chorus,
  phaser,
  tremolo,
  'auto-pan': autoPan,
  saturation,
  exciter,
  limiter: plainLimiter,
  'stereo-width': stereoWidth,
  gain,
  bitcrusher,
  filter,
  equalizer,
};

type AnyRecipe = (patch: Patch<EffectValues>, input: AudioNode, dry: AudioNode) => AudioNode;

/** How the kind is made of the browser's own nodes, if it can be. `effectValues` gives a recipe every key that it names. */
export const recipeOf = (kind: EffectKind) => recipes[kind] as AnyRecipe | undefined;
