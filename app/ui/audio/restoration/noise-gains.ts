/*
 * Turns the power spectrum of each frame into one gain per bin. A frame first feeds the noise
 * estimate, by learning or by guessing, then sets a target for each bin from that estimate, and
 * last moves the gains towards the targets. The order matters: the frame that completes the
 * learning is already judged by the new noise. The gains, the noise and the energy carry over from
 * frame to frame, so frames must come in sequence.
 */
import { dbToGain, gainToDb } from '../../../shared/decibels.ts';
import type { EffectValues, NoiseProfile } from '../../effects/model/builtin-insert.ts';

export const BINS = 1025;
const LAST = BINS - 1;

/** Knows the noise, learnt or guessed, and says frame by frame how far each bin is turned down. */
export class NoiseGains {
  readonly gains = new Float64Array(BINS).fill(1);
  readonly noise = new Float64Array(BINS);
  /** Frames that are still to be listened to. Meanwhile nothing is turned down. */
  learning = 0;
  learned = false;
  /** dB. */
  reduction = 0;
  readonly #targets = new Float64Array(BINS);
  readonly #learnSum = new Float64Array(BINS);
  #learnFrames = 0;
  #lastEnergy = 0;

  /** `rate`: our own. A profile of another one is read by frequency. */
  setProfile(profile: NoiseProfile | null, rate: number): void {
    this.learned = profile !== null;
    this.noise.fill(0);
    if (!profile) return;
    for (let bin = 0; bin < BINS; bin++) {
      // With our rate 48000 and a profile at 44100, bin 100 falls on place 108.84, between its
      // bins 108 and 109. Places past the end use the last bin.
      const place = Math.min(LAST, (bin * rate) / profile.rate);
      const below = profile.power[Math.floor(place)] ?? 0;
      this.noise[bin] = below + ((profile.power[Math.ceil(place)] ?? 0) - below) * (place % 1);
    }
  }

  learn(frames: number): void {
    this.#learnSum.fill(0);
    this.#learnFrames = frames;
    this.learning = frames;
  }

  /** Answers whether this frame completed the learning. */
  hear(power: Float64Array, values: EffectValues): boolean {
    const wasLearning = this.learning > 0;
    if (wasLearning) this.#listen(power);
    else if (values.adaptive && !this.learned) this.#guess(power);
    this.#aim(power, values);
    this.#smooth(values);
    return wasLearning && this.learning === 0;
  }

  #listen(power: Float64Array): void {
    this.learning -= 1;
    for (let bin = 0; bin < BINS; bin++) {
      // Dividing by the planned number of frames here makes the finished sum a mean. The noise in
      // use isn't touched until then, so learning can be called off.
      this.#learnSum[bin] = (this.#learnSum[bin] ?? 0) + (power[bin] ?? 0) / this.#learnFrames;
    }
    if (this.learning > 0) return;
    this.noise.set(this.#learnSum);
    this.learned = true;
  }

  /** The floor falls quickly and rises slowly: music comes and goes, noise stays. */
  #guess(power: Float64Array): void {
    for (let bin = 0; bin < BINS; bin++) {
      const heard = power[bin] ?? 0;
      const noise = this.noise[bin] ?? 0;
      // Zero means that nothing has been guessed yet; a silent bin stays at zero and starts with
      // the next sound.
      if (noise === 0) this.noise[bin] = 0.03 * heard;
      else if (heard < noise) this.noise[bin] = 0.9 * noise + 0.1 * heard;
      else this.noise[bin] = Math.min(0.2 * heard, 1.001 * noise + 1e-12);
    }
  }

  #aim(power: Float64Array, values: EffectValues): void {
    const { reduction = 0, sensitivity = 1, transients = 0, tonal = 0, adaptive } = values;
    let energy = 0;
    for (let bin = 0; bin < BINS; bin++) energy += power[bin] ?? 0;
    // A frame well above the running energy counts as an attack, but not one that follows near
    // silence.
    const isTransient = this.#lastEnergy > 1e-9 && energy > 1.7 * this.#lastEnergy;
    this.#lastEnergy = 0.3 * energy + 0.7 * this.#lastEnergy;
    // While learning, the least gain is 1, which lifts all targets to at least 1.
    const least = Math.max(this.learning > 0 ? 1 : dbToGain(-reduction), isTransient ? 0.98 * transients : 0);
    const drifts = adaptive && this.learned && this.learning === 0 && !isTransient;

    for (let bin = 0; bin < BINS; bin++) {
      const heard = power[bin] ?? 0;
      // Compared two bins away, as a windowed tone spills into its direct neighbours.
      const isTonal = heard > 2 * ((power[Math.max(0, bin - 2)] ?? 0) + (power[Math.min(LAST, bin + 2)] ?? 0));
      let noise = this.noise[bin] ?? 0;
      // A learnt profile follows slow changes, but only from sound close to the noise, so that
      // music doesn't pull it up.
      if (drifts && !isTonal && heard < 2 * noise) noise = this.noise[bin] = 0.999 * noise + 0.001 * heard;
      // At sensitivity 1, noise 1 and heard 4 give the root of 0.75, about 0.87; heard at or below
      // the noise gives 0. The tiny addend avoids dividing zero by zero.
      const wanted = Math.sqrt(Math.max(0, 1 - (sensitivity * noise) / (heard + 1e-15)));
      this.#targets[bin] = Math.max(wanted, least, isTonal ? 1 - 0.05 * tonal : 0);
    }
  }

  /** Over neighbours and over time, or single bins would twitter. */
  #smooth({ smoothing = 0 }: EffectValues): void {
    const targets = this.#targets;
    let sum = 0;
    for (let bin = 0; bin < BINS; bin++) {
      const beside = (targets[Math.max(0, bin - 1)] ?? 0) + (targets[Math.min(LAST, bin + 1)] ?? 0);
      const target = (beside + 2 * (targets[bin] ?? 0)) / 4;
      const before = this.gains[bin] ?? 0;
      // Falling is slowed by the setting, rising is always quick. At smoothing 0.5, a fall from 1
      // towards 0.1 keeps 0.46 of the distance and lands on 0.514.
      const gain = target + (before - target) * (target < before ? 0.92 * smoothing : 0.15);
      this.gains[bin] = gain;
      sum += gain;
    }
    this.reduction = -gainToDb(sum / BINS);
  }
}
