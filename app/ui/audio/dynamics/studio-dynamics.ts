/*
 * Runs one kind of dynamics on a stereo pair, sample by sample. Each side has a channel with its
 * own state, while both share one settings object. A sample is first measured on both sides, then
 * the louder measure is given to both, and only then do the channels work out their output.
 */
import { gainToDb } from '../../../shared/decibels.ts';
import type { EffectValues } from '../../effects/model/builtin-insert.ts';
import type { EffectKindOn } from '../../effects/model/effect-catalog.ts';
import { limiterLookAhead } from '../../effects/model/processor-delays.ts';
import type { Pair, StereoEffect } from '../studio-processor.ts';
import {
  Compressor,
  DeEsser,
  type DynamicsChannel,
  follow,
  Gate,
  type Heard,
  Limiter,
  ThreeBands,
  TransientShaper,
} from './channels.ts';
import { type Settings, settingsOf } from './settings.ts';

/** The flanger only shares their script. */
export type DynamicsKind = Exclude<EffectKindOn<'studio-dynamics'>, 'flanger'>;

const channels: Readonly<Record<DynamicsKind, (rate: number) => DynamicsChannel>> = {
  'studio-compressor': () => new Compressor(),
  'studio-gate': () => new Gate(),
  'de-esser': () => new DeEsser(),
  transient: () => new TransientShaper(),
  multiband: () => new ThreeBands(),
  // The one kind that needs the rate, to size its delay line.
  limiter: (rate) => new Limiter(limiterLookAhead(rate)),
};

const silence = (): Heard => ({ sample: 0, below: 0, detected: 0, linked: 0, peak: 0 });

/** One kind of dynamics on a stereo pair. Trims and mix are nodes around it. */
export class StudioDynamics implements StereoEffect {
  readonly #rate: number;
  readonly #left: DynamicsChannel;
  readonly #right: DynamicsChannel;
  /**
   * Filled again for every sample rather than created anew, which spares the audio thread garbage.
   * `below` also carries the low-pass from one sample to the next.
   */
  readonly #heardLeft = silence();
  readonly #heardRight = silence();
  readonly #pair: Pair = [0, 0];
  #settings: Settings;

  constructor(rate: number, kind: DynamicsKind, values: EffectValues) {
    const channel = channels[kind];
    this.#rate = rate;
    this.#left = channel(rate);
    this.#right = channel(rate);
    this.#settings = settingsOf(rate, values);
  }

  /**
   * In dB, 0 or more, from the side turned down furthest: gains of 0.5 and 1 give about 6.
   */
  get reduction(): number {
    return Math.max(0, -gainToDb(Math.min(this.#left.gain, this.#right.gain)));
  }

  /**
   * The channels keep their envelopes and delays, so a turned knob doesn't restart the sound.
   */
  configure(values: EffectValues): void {
    this.#settings = settingsOf(this.#rate, values);
  }

  sample(leftSample: number, rightSample: number): Readonly<Pair> {
    const left = this.#detect(this.#heardLeft, leftSample);
    const right = this.#detect(this.#heardRight, rightSample);
    // Needs both sides measured, so it stands before either channel runs.
    left.linked = right.linked = Math.max(left.detected, right.detected);
    left.peak = right.peak = Math.max(Math.abs(leftSample), Math.abs(rightSample));
    this.#pair[0] = this.#left.sample(left, this.#settings);
    this.#pair[1] = this.#right.sample(right, this.#settings);
    // The same array each time: read it before the next call overwrites it.
    return this.#pair;
  }

  #detect(heard: Heard, sample: number): Heard {
    heard.sample = sample;
    heard.below = follow(heard.below, sample, this.#settings.detector);
    heard.detected = Math.abs(sample - heard.below);
    return heard;
  }
}
