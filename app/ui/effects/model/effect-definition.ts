import type { EffectCategory } from './effect-library.ts';
import { type EffectParameter, optionalEffectParam } from './effect-parameter.ts';
import type { EffectSketch } from './effect-sketch.ts';

/** Gives an effect its colour. */
export type EffectFamily = 'tone' | 'dynamics' | 'space' | 'character' | 'movement';

/** The scripts of the audio thread that hold effects. */
export type EffectProcessor = 'studio-dynamics' | 'studio-restoration';

/** `nodes`: the browser's own, put together by a recipe. */
export type EffectPlace = 'nodes' | EffectProcessor;

/** What an editor shows in place of a sketch. */
export type EffectPanel = 'bands' | 'tuning' | 'noise';

type Trim = 'input' | 'output';

/** All that there is to say of an effect, but for how it is made: that stands where it runs. */
type EffectDefinition<Key extends string, Place extends EffectPlace> = {
  readonly name: string;
  readonly family: EffectFamily;
  /** Where the library files it. */
  readonly category: EffectCategory;
  readonly runsOn: Place;
  /** In samples, at a sample rate. It is the same when the processor has failed, or never came. */
  readonly latency: number | ((rate: number) => number);
  readonly sketch: EffectSketch<Readonly<Record<NoInfer<Key> | Trim, number>>> | EffectPanel;
  /** In the order in which an editor shows them. */
  readonly parameters: Readonly<Record<Key, EffectParameter>>;
  /** Whole settings by name. What one doesn't name stands at its default. Without any, they follow from the mix. */
  readonly startingPoints?: Readonly<Record<string, Readonly<Partial<Record<NoInfer<Key> | Trim, number>>>>>;
  /** Its wet sound is laid over the dry one, which stays whole. */
  readonly isLaidOver?: true;
  /** It holds the page while it is made, and is empty at first. */
  readonly isRoom?: true;
};

/** Every effect ends with the two trims. */
export const defineEffect = <Key extends string, Place extends EffectPlace>(
  own: EffectDefinition<Key, Place>,
): EffectDefinition<Key | Trim, Place> => ({
  ...own,
  parameters: {
    ...own.parameters,
    input: optionalEffectParam('Input trim (dB)', -24, 24, 0, 0.1),
    output: optionalEffectParam('Output trim (dB)', -24, 24, 0, 0.1),
  },
});
