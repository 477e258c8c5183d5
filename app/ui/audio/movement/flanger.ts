import type { EffectValues } from '../../effects/model/builtin-insert.ts';
import { follow } from '../dynamics/channels.ts';
import { keeping, type Pair, type StereoEffect } from '../studio-processor.ts';

/** Seconds: the longest base delay, with the widest swing around it. */
const LONGEST = 0.013;
const WIDEST_SWING = 0.003;

/** The time constants of a turned knob. A delay that moved as fast as a level would be heard backwards. */
const GLIDE_SECONDS = 0.015;
const DELAY_GLIDE_SECONDS = 0.1;

type Settings = { rate: number; swing: number; feedback: number; delay: number };

/** `swing` and `delay` in frames. */
function settingsOf(sampleRate: number, values: EffectValues): Settings {
  const { rate = 0.3, depth = 0, feedback = 0, delay = 0.004, polarity = 0 } = values;
  return {
    rate,
    swing: depth * Math.min(WIDEST_SWING, 0.8 * delay) * sampleRate,
    feedback: polarity ? -feedback : feedback,
    delay: delay * sampleRate,
  };
}

/**
 * A short delay that swings, and feeds itself. It is a processor because a loop of the browser's own nodes comes round a
 * block of samples late each time, which is as long as the delay itself.
 */
export class Flanger implements StereoEffect {
  readonly reduction = 0;
  readonly #sampleRate: number;
  readonly #left: Float32Array;
  readonly #right: Float32Array;
  readonly #pair: Pair = [0, 0];
  readonly #glide: number;
  readonly #delayGlide: number;
  readonly #now: Settings;
  #aim: Settings;
  #phase = 0;
  #position = 0;

  constructor(sampleRate: number, values: EffectValues) {
    const frames = Math.ceil(LONGEST * sampleRate) + 2;
    this.#sampleRate = sampleRate;
    this.#left = new Float32Array(frames);
    this.#right = new Float32Array(frames);
    this.#glide = keeping(sampleRate, GLIDE_SECONDS);
    this.#delayGlide = keeping(sampleRate, DELAY_GLIDE_SECONDS);
    this.#aim = settingsOf(sampleRate, values);
    this.#now = { ...this.#aim };
  }

  configure(values: EffectValues): void {
    this.#aim = settingsOf(this.#sampleRate, values);
  }

  sample(left: number, right: number): Readonly<Pair> {
    const [now, aim] = [this.#now, this.#aim];
    now.rate = follow(now.rate, aim.rate, this.#glide);
    now.swing = follow(now.swing, aim.swing, this.#delayGlide);
    now.delay = follow(now.delay, aim.delay, this.#delayGlide);
    now.feedback = follow(now.feedback, aim.feedback, this.#glide);
    this.#phase = (this.#phase + now.rate / this.#sampleRate) % 1;

    const late = now.delay + now.swing * Math.sin(2 * Math.PI * this.#phase);
    this.#pair[0] = this.#turn(this.#left, left, late);
    this.#pair[1] = this.#turn(this.#right, right, late);
    this.#position = (this.#position + 1) % this.#left.length;
    return this.#pair;
  }

  /** Answers with what went round `late` frames ago, and sends it round again with the sample. */
  #turn(loop: Float32Array, sample: number, late: number): number {
    const { length } = loop;
    const place = this.#position - late + length;
    const whole = Math.floor(place);
    const earlier = loop[whole % length] ?? 0;
    const later = loop[(whole + 1) % length] ?? 0;
    const heard = earlier + (place - whole) * (later - earlier);
    loop[this.#position] = sample + this.#now.feedback * heard;
    return heard;
  }
}
