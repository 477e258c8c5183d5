import { clamp } from '../../shared/clamp.ts';
import type { CapturePortAck, CapturePortMessage } from '../../shared/native-capture.ts';

/** Channels of one output: a node carries no more than 32. */
export const BANK = 16;

const RING_SECONDS = 0.5;
const TARGET_SECONDS = 0.055;
/** Not heard as a change of pitch, and more than two clocks drift apart. */
const MOST_CORRECTION = 0.001;
/**
 * What a computer that stood still has left more than so late is caught up with faster, before the ring is full of it.
 * Less than that is a reserve: where blocks come late, too, gaps would be heard without it.
 */
const LATE_SECONDS = 0.15;
const MOST_HURRY = 0.004;

/** So many frames make one of the output, which lies between the middle two. */
const TAPS = 16;
/** Steps from one frame to the next. Between two of them the weights lie on a line. */
const PHASES = 256;

/**
 * A windowed sinc for each step. A line between two frames would take up to 5 dB of treble, and flutter with the clocks.
 */
const weights = Float64Array.from({ length: (PHASES + 1) * TAPS }, (_, at) => {
  const x = Math.PI * ((at % TAPS) - (TAPS / 2 - 1) - Math.floor(at / TAPS) / PHASES);
  const turn = (2 * x) / TAPS;
  return (x === 0 ? 1 : Math.sin(x) / x) * (0.42 + 0.5 * Math.cos(turn) + 0.08 * Math.cos(2 * turn));
});

export type WindowsInputOptions = { readonly channels: number; readonly sampleRate: number };

/** Plays a capture at the context's rate. One ring and one cursor serve all channels, so they stay together. */
export class WindowsInput {
  readonly #channels: number;
  readonly #rate: number;
  readonly #contextRate: number;
  readonly #capacity: number;
  readonly #ring: Float32Array;
  /** One frame, while it is added up. */
  readonly #sums: Float64Array;
  /** Frames since the last reset. This is the first of those that make the next of the output. */
  #read = 0;
  #written = 0;
  #phase = 0;
  #started = false;

  constructor({ channels, sampleRate }: WindowsInputOptions, contextRate: number) {
    this.#channels = channels;
    this.#rate = sampleRate;
    this.#contextRate = contextRate;
    this.#capacity = Math.ceil(sampleRate * RING_SECONDS);
    this.#ring = new Float32Array(this.#capacity * channels);
    this.#sums = new Float64Array(channels);
  }

  /** Answers for what it has stored. */
  hear({ pcm, reset, sequence }: CapturePortMessage): CapturePortAck | undefined {
    if (reset) this.#empty();
    const frames = (pcm?.length ?? 0) / this.#channels;
    if (!(pcm instanceof Float32Array) || !Number.isInteger(frames) || frames > this.#capacity) return;
    if (this.#written - this.#read + frames > this.#capacity) this.#empty();
    const start = (this.#written % this.#capacity) * this.#channels;
    this.#ring.set(pcm.subarray(0, this.#ring.length - start), start);
    this.#ring.set(pcm.subarray(this.#ring.length - start));
    this.#written += frames;
    return { ack: true, sequence };
  }

  /** The outputs come silent, and stay so where there is nothing to play. */
  render(banks: readonly (readonly Float32Array[])[]): void {
    const surplus = this.#written - this.#read - this.#rate * TARGET_SECONDS;
    this.#started ||= surplus >= 0;
    if (!this.#started) return;
    const correction = clamp(surplus / (this.#rate * 10), -MOST_CORRECTION, MOST_CORRECTION);
    const hurry = clamp((surplus / this.#rate - LATE_SECONDS) / 10, 0, MOST_HURRY);
    const step = (this.#rate / this.#contextRate) * (1 + correction + hurry);
    const frames = banks[0]?.[0]?.length ?? 128;
    for (let frame = 0; frame < frames; frame++) {
      if (this.#written - this.#read < TAPS) {
        this.#started = false;
        this.#phase = 0;
        return;
      }
      this.#renderFrame(banks, frame);
      this.#phase += step;
      this.#read += Math.floor(this.#phase);
      this.#phase %= 1;
    }
  }

  #renderFrame(banks: readonly (readonly Float32Array[])[], frame: number): void {
    const step = Math.floor(this.#phase * PHASES);
    const rest = this.#phase * PHASES - step;
    this.#sums.fill(0);
    for (let tap = 0; tap < TAPS; tap++) {
      const weight = weights[step * TAPS + tap] ?? 0;
      const share = weight + ((weights[(step + 1) * TAPS + tap] ?? 0) - weight) * rest;
      const start = ((this.#read + tap) % this.#capacity) * this.#channels;
      for (let channel = 0; channel < this.#channels; channel++) {
        this.#sums[channel] = (this.#sums[channel] ?? 0) + share * (this.#ring[start + channel] ?? 0);
      }
    }
    for (let channel = 0; channel < this.#channels; channel++) {
      const output = banks[Math.floor(channel / BANK)]?.[channel % BANK];
      if (output) output[frame] = this.#sums[channel] ?? 0;
    }
  }

  #empty(): void {
    this.#read = 0;
    this.#written = 0;
    this.#phase = 0;
    this.#started = false;
  }
}
