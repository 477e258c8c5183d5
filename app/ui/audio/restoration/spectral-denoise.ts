import type { EffectValues, NoiseProfile } from '../../effects/model/builtin-insert.ts';
import type { Pair, StereoEffect } from '../studio-processor.ts';
import { FFT } from './fft.ts';
import { BINS, NoiseGains } from './noise-gains.ts';

const SIZE = 2048;
const HOP = SIZE / 4;
const LEARN_SECONDS = 2;
/** What the squared window adds up to, at four frames over each other. */
const OVERLAP = 1.5;

const hann = Float64Array.from({ length: SIZE }, (_, index) => 0.5 - 0.5 * Math.cos((2 * Math.PI * index) / SIZE));

/**
 * Turns steady noise down, bin by bin and alike on both sides; the sound leaves one frame late, less a sample.
 * Left is the real part of one transform and right the imaginary: gains that are the same for both keep them apart.
 */
export class SpectralDenoise implements StereoEffect {
  readonly #rate: number;
  readonly #onLearnt: (profile: NoiseProfile) => void;
  readonly #fft = new FFT(SIZE);
  readonly #noise = new NoiseGains();
  readonly #inLeft = new Float32Array(SIZE);
  readonly #inRight = new Float32Array(SIZE);
  readonly #outLeft = new Float64Array(SIZE);
  readonly #outRight = new Float64Array(SIZE);
  readonly #re = new Float64Array(SIZE);
  readonly #im = new Float64Array(SIZE);
  readonly #power = new Float64Array(BINS);
  readonly #pair: Pair = [0, 0];
  #values: EffectValues;
  /** In all four rings: the oldest sample, which leaves now and is written over next. */
  #position = 0;

  constructor(
    rate: number,
    values: EffectValues,
    profile: NoiseProfile | undefined,
    onLearnt: (profile: NoiseProfile) => void,
  ) {
    this.#rate = rate;
    this.#values = values;
    this.#onLearnt = onLearnt;
    this.setProfile(profile ?? null);
  }

  get reduction(): number {
    return this.#noise.reduction;
  }

  get telemetry() {
    return { learning: this.#noise.learning, learned: this.#noise.learned };
  }

  configure(values: EffectValues): void {
    this.#values = values;
  }

  setProfile(profile: NoiseProfile | null): void {
    this.#noise.setProfile(profile, this.#rate);
  }

  learn(): void {
    this.#noise.learn(Math.ceil((this.#rate * LEARN_SECONDS) / HOP));
  }

  /** What was known before stays. */
  cancelLearning(): void {
    this.#noise.learning = 0;
  }

  sample(left: number, right: number): Readonly<Pair> {
    this.#inLeft[this.#position] = left;
    this.#inRight[this.#position] = right;
    const oldest = (this.#position + 1) % SIZE;
    this.#position = oldest;
    if (oldest % HOP === 0) this.#frame();
    this.#pair[0] = this.#outLeft[oldest] ?? 0;
    this.#pair[1] = this.#outRight[oldest] ?? 0;
    this.#outLeft[oldest] = this.#outRight[oldest] = 0;
    return this.#pair;
  }

  #frame(): void {
    const re = this.#re;
    const im = this.#im;
    for (let index = 0; index < SIZE; index++) {
      const at = (this.#position + index) % SIZE;
      re[index] = (this.#inLeft[at] ?? 0) * (hann[index] ?? 0);
      im[index] = (this.#inRight[at] ?? 0) * (hann[index] ?? 0);
    }
    this.#fft.transform(re, im);

    // A bin and its mirror hold twice the power of left and right together.
    for (let bin = 0; bin < BINS; bin++) {
      const mirror = (SIZE - bin) % SIZE;
      const both = (re[bin] ?? 0) ** 2 + (im[bin] ?? 0) ** 2 + (re[mirror] ?? 0) ** 2 + (im[mirror] ?? 0) ** 2;
      this.#power[bin] = both / (4 * SIZE * SIZE);
    }
    if (this.#noise.hear(this.#power, this.#values)) {
      this.#onLearnt({ version: 1, rate: this.#rate, power: [...this.#noise.noise] });
    }

    for (let index = 0; index < SIZE; index++) {
      const gain = this.#noise.gains[Math.min(index, SIZE - index)] ?? 0;
      re[index] = (re[index] ?? 0) * gain;
      im[index] = (im[index] ?? 0) * gain;
    }
    this.#fft.transform(re, im, true);
    for (let index = 0; index < SIZE; index++) {
      const at = (this.#position + index) % SIZE;
      const weight = (hann[index] ?? 0) / OVERLAP;
      this.#outLeft[at] = (this.#outLeft[at] ?? 0) + (re[index] ?? 0) * weight;
      this.#outRight[at] = (this.#outRight[at] ?? 0) + (im[index] ?? 0) * weight;
    }
  }
}
