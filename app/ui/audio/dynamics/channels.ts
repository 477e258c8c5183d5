// One side of each kind of dynamics.
import { clamp } from '../../../shared/clamp.ts';
import { dbToGain, gainToDb } from '../../../shared/decibels.ts';
import { compression } from '../../effects/model/compression.ts';
import type { Settings } from './settings.ts';

/** What one sample brings to a side. */
export type Heard = {
  sample: number;
  /** Its share below the detector's frequency. */
  below: number;
  /** The size of its share above that, and the larger of that on both sides. */
  detected: number;
  linked: number;
  /** The size of the louder side's sample. */
  peak: number;
};

export type DynamicsChannel = {
  /** Linear: 1 while nothing is turned down. */
  readonly gain: number;
  sample(heard: Readonly<Heard>, settings: Settings): number;
};

export const follow = (value: number, target: number, keeps: number): number => keeps * value + (1 - keeps) * target;

/** A hundredth of a dB: a level that has moved by less needs no other gain, and logarithms are dear. */
const FINE = 0.001;

/** Follows a level up quickly and down slowly, and a gain the other way round. */
class Ballistics {
  gain = 1;
  #envelope = 0;
  #measured = Number.NaN;
  #target = 1;
  #settings: Settings | undefined;

  hear(level: number, { attack, release }: Settings): number {
    this.#envelope = follow(this.#envelope, level, level > this.#envelope ? attack : release);
    return this.#envelope;
  }

  /** `reduction`: by how many dB, 0 or less, a level in dB is turned down. */
  turnDown(level: number, settings: Settings, reduction: (decibels: number, settings: Settings) => number): number {
    // A level that isn't a number yet is far from any.
    if (!(Math.abs(level - this.#measured) <= FINE * level) || settings !== this.#settings) {
      this.#measured = level;
      this.#settings = settings;
      this.#target = dbToGain(reduction(gainToDb(level), settings));
    }
    this.gain = follow(this.gain, this.#target, this.#target < this.gain ? settings.attack : settings.release);
    return this.gain;
  }
}

/** A setting that would click if it jumped. It starts at its first value. */
class Glide {
  #value = Number.NaN;

  toward(target: number, { glide }: Settings): number {
    this.#value = Number.isNaN(this.#value) ? target : follow(this.#value, target, glide);
    return this.#value;
  }
}

export class Compressor extends Ballistics implements DynamicsChannel {
  readonly #makeup = new Glide();

  sample({ sample, detected, linked }: Heard, settings: Settings): number {
    const level = detected * (1 - settings.link) + linked * settings.link;
    const envelope = settings.isRms ? Math.sqrt(this.hear(level * level, settings)) : this.hear(level, settings);
    return sample * this.turnDown(envelope, settings, compression) * this.#makeup.toward(settings.makeup, settings);
  }
}

const overshoot = (level: number, { threshold, range }: Settings): number => -clamp(level - threshold, 0, range);

export class DeEsser extends Ballistics implements DynamicsChannel {
  sample({ sample, below, linked }: Heard, settings: Settings): number {
    return below + (sample - below) * this.turnDown(this.hear(linked, settings), settings, overshoot);
  }
}

/** Each strip of a desk asks for every sample: only on the slope between open and shut does it need a logarithm. */
function closedGain(level: number, { threshold, ratio, shut, shutBelow }: Settings): number {
  return level < shutBelow ? shut : dbToGain((gainToDb(level) - threshold) * (ratio - 1));
}

export class Gate implements DynamicsChannel {
  gain = 1;
  #isOpen = false;
  #hold = 0;

  sample({ sample, linked }: Heard, settings: Settings): number {
    if (linked > settings.thresholdGain) {
      this.#isOpen = true;
      this.#hold = settings.holdSamples;
    } else if (linked < settings.closing) {
      if (this.#hold > 0) this.#hold -= 1;
      else this.#isOpen = false;
    }
    const target = this.#isOpen ? 1 : closedGain(linked, settings);
    this.gain = follow(this.gain, target, target > this.gain ? settings.attack : settings.release);
    return sample * this.gain;
  }
}

export class TransientShaper implements DynamicsChannel {
  readonly gain = 1;
  readonly #attack = new Glide();
  readonly #sustain = new Glide();
  #fast = 0;
  #slow = 0;

  sample({ sample }: Heard, settings: Settings): number {
    this.#fast = follow(this.#fast, Math.abs(sample), settings.fast);
    this.#slow = follow(this.#slow, Math.abs(sample), settings.slow);
    const transient = clamp((this.#fast - this.#slow) / (this.#slow + 0.001), 0, 1);
    const attack = this.#attack.toward(settings.attackBoost, settings);
    const sustain = this.#sustain.toward(settings.sustain, settings);
    return sample * dbToGain(attack * transient + sustain * (1 - transient));
  }
}

class Band extends Ballistics {
  readonly #trim = new Glide();

  sample(sample: number, trim: number, settings: Settings): number {
    return (
      sample *
      this.turnDown(this.hear(Math.abs(sample), settings), settings, compression) *
      this.#trim.toward(trim, settings)
    );
  }
}

/** The bands are differences of two low-passes, so they add up to what came in. */
export class ThreeBands implements DynamicsChannel {
  readonly #low = new Band();
  readonly #mid = new Band();
  readonly #high = new Band();
  #belowLow = 0;
  #belowHigh = 0;

  get gain(): number {
    return Math.min(this.#low.gain, this.#mid.gain, this.#high.gain);
  }

  sample({ sample }: Heard, settings: Settings): number {
    this.#belowLow = follow(this.#belowLow, sample, settings.low);
    this.#belowHigh = follow(this.#belowHigh, sample, settings.high);
    return (
      this.#low.sample(this.#belowLow, settings.trims[0], settings) +
      this.#mid.sample(this.#belowHigh - this.#belowLow, settings.trims[1], settings) +
      this.#high.sample(sample - this.#belowHigh, settings.trims[2], settings)
    );
  }
}

/**
 * Begins to turn down as a peak comes in, is there when that peak comes out of the delay, and has stayed as low until
 * then. A gain that fell at once would be heard as a click in whatever else is playing.
 */
export class Limiter implements DynamicsChannel {
  gain = 1;
  readonly #ahead: Float32Array;
  /** The gains that were needed while the delay filled. Their mean is what is applied. */
  readonly #needed: Float64Array;
  readonly #boost = new Glide();
  readonly #threshold = new Glide();
  readonly #ceiling = new Glide();
  #lowest = 1;
  #sum: number;
  #position = 0;
  #hold = 0;

  constructor(lookAhead: number) {
    this.#ahead = new Float32Array(lookAhead);
    this.#needed = new Float64Array(lookAhead).fill(1);
    this.#sum = lookAhead;
  }

  sample({ sample, peak }: Heard, settings: Settings): number {
    const { length } = this.#ahead;
    const boost = this.#boost.toward(settings.makeup, settings);
    const threshold = this.#threshold.toward(settings.thresholdGain, settings);
    const ceiling = this.#ceiling.toward(settings.ceiling, settings);
    const target = Math.min(1, threshold / Math.max(peak * boost, 1e-9));
    if (target < this.#lowest) {
      this.#lowest = target;
      this.#hold = length;
    } else if (this.#hold > 0) this.#hold -= 1;
    else this.#lowest = follow(this.#lowest, target, settings.release);
    this.#sum += this.#lowest - (this.#needed[this.#position] ?? 1);
    this.#needed[this.#position] = this.#lowest;
    this.gain = Math.min(1, this.#sum / length);

    const delayed = this.#ahead[this.#position] ?? 0;
    this.#ahead[this.#position] = sample * boost;
    this.#position = (this.#position + 1) % length;
    return clamp(delayed * this.gain, -ceiling, ceiling);
  }
}
