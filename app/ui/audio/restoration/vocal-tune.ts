/*
 * Corrects the pitch of a voice by reading a ring buffer at a changed speed. Each sample is
 * written first, and every 1024 samples the detector hears the latest stretch and sets a target
 * ratio and span. Between detections the ratio glides to its target and moves the phase, from
 * which both read heads take their delay and their weight. The result is blended with the plain
 * sound at the same fixed delay, so turning the correction on or off doesn't shift the timing.
 */
import { clamp } from '../../../shared/clamp.ts';
import { dbToGain } from '../../../shared/decibels.ts';
import type { EffectValues } from '../../effects/model/builtin-insert.ts';
import { hertzOf, nearestScaleNote, noteOf } from '../../effects/model/notes.ts';
import { TUNE_LATENCY } from '../../effects/model/processor-delays.ts';
import { keeping, type Pair, type StereoEffect } from '../studio-processor.ts';
import { PitchDetector } from './pitch-detector.ts';

const RING = 16_384;
const SAMPLES_A_DETECTION = 1024;
const WIDEST_SPAN = 2048;
/** The shifted voice comes and goes within some 300 samples. */
const BLEND_STEP = 0.003;

/**
 * Pulls one voice towards a note. Two heads read around the fixed delay, a little faster or slower than it is written;
 * each is silent at the moment it jumps back, and they lie whole periods apart, so they add up in phase.
 */
export class VocalTune implements StereoEffect {
  readonly reduction = 0;
  readonly #rate: number;
  /** The detector hears every so many samples. */
  readonly #stride: number;
  readonly #detector: PitchDetector;
  readonly #left = new Float32Array(RING);
  readonly #right = new Float32Array(RING);
  readonly #pair: Pair = [0, 0];
  #values: EffectValues = {};
  #smoothing = 0;
  #count = 0;
  #position = 0;
  #targetHz = 0;
  #cents = 0;
  #isConfident = false;
  #targetRatio = 1;
  #ratio = 1;
  #phase = 0.25;
  #span = WIDEST_SPAN;
  #blend = 0;

  constructor(rate: number, values: EffectValues) {
    this.#rate = rate;
    // Keeps the detector near the same rate: 48000 / 4, 96000 / 8 and 192000 / 16 are all 12000.
    this.#stride = rate > 96_000 ? 16 : rate > 48_000 ? 8 : 4;
    this.#detector = new PitchDetector(rate / this.#stride);
    this.configure(values);
  }

  get telemetry() {
    const { hz, confidence } = this.#detector;
    return { hz, confidence, targetHz: this.#targetHz, cents: this.#cents };
  }

  configure(values: EffectValues): void {
    this.#values = values;
    // The speed is in milliseconds, and anything below 1 counts as 1.
    this.#smoothing = keeping(this.#rate, Math.max(1, values.speed ?? 0) / 1000);
  }

  sample(left: number, right: number): Readonly<Pair> {
    this.#left[this.#position] = left;
    this.#right[this.#position] = right;
    this.#count += 1;
    if (this.#count >= TUNE_LATENCY && this.#count % SAMPLES_A_DETECTION === 0) this.#detect();

    this.#ratio = this.#targetRatio + (this.#ratio - this.#targetRatio) * this.#smoothing;
    // A head's delay shrinks by ratio - 1 with each sample, so at 1.05 it reads 1.05 samples for
    // each one written. Adding 1 before the remainder keeps a falling phase from going negative.
    this.#phase = (this.#phase + (1 - this.#ratio) / this.#span + 1) % 1;
    const isActive = this.#isConfident && Math.abs(this.#ratio - 1) > 0.000_05;
    this.#blend += BLEND_STEP * (Number(isActive) - this.#blend);
    // Zero at phase 0, where the first head jumps. The second is half a turn away and takes the
    // rest, so the weights add up to 1.
    const weight = Math.sin(Math.PI * this.#phase) ** 2;
    this.#pair[0] = this.#play(this.#left, weight);
    this.#pair[1] = this.#play(this.#right, weight);
    this.#position = (this.#position + 1) % RING;
    return this.#pair;
  }

  #play(ring: Float32Array, weight: number): number {
    const one = this.#read(ring, TUNE_LATENCY + (this.#phase - 0.5) * this.#span);
    const other = this.#read(ring, TUNE_LATENCY + (((this.#phase + 0.5) % 1) - 0.5) * this.#span);
    return this.#read(ring, TUNE_LATENCY) * (1 - this.#blend) + (one * weight + other * (1 - weight)) * this.#blend;
  }

  #read(ring: Float32Array, delay: number): number {
    // RING is added so that a delay reaching back past the start of the array still gives a
    // positive place.
    const at = this.#position - delay + RING;
    const whole = Math.floor(at);
    const sample = ring[whole % RING] ?? 0;
    return sample + ((ring[(whole + 1) % RING] ?? 0) - sample) * (at - whole);
  }

  #detect(): void {
    const { low = 70, high = 1000, floor = -55, confidence = 1, reference = 440 } = this.#values;
    const { mode, note = 69, key = 0, scale = 0, range = 0, strength = 0, tolerance = 0 } = this.#values;
    const { analysis } = this.#detector;
    for (let index = 0; index < analysis.length; index++) {
      const at = (this.#position - (analysis.length - index) * this.#stride + RING) % RING;
      analysis[index] = ((this.#left[at] ?? 0) + (this.#right[at] ?? 0)) / 2;
    }
    this.#detector.detect(low, high, dbToGain(floor));
    const { hz } = this.#detector;
    this.#isConfident = this.#detector.confidence >= confidence;
    // Set back first: without a pitch, or within the tolerance, the ratio glides home to 1.
    this.#targetRatio = 1;
    if (hz === 0) return;

    const sung = noteOf(hz, reference);
    const target = mode ? note : nearestScaleNote(sung, key, scale);
    this.#targetHz = hertzOf(target, reference);
    // The range is in semitones. A sung 68.6 with target 69 is 40 cents off, which at strength 1
    // gives a ratio of about 1.023.
    this.#cents = 100 * clamp(target - sung, -range, range);
    if (this.#isConfident && Math.abs(this.#cents) > tolerance)
      this.#targetRatio = 2 ** ((this.#cents * strength) / 1200);
    const period = this.#rate / hz;
    // An even number of periods, so that half a span is a whole number of them. At 48000 and 200
    // Hz the period is 240: the span is 8 periods or 1920, and the heads lie 960 apart. Very long
    // periods still get two.
    this.#span = period * Math.max(2, 2 * Math.floor(WIDEST_SPAN / (2 * period)));
  }
}
