// Linear timecode: 80 bits to a frame, each a cell of sound that a one divides in the middle.
import { timecodeRate } from '../../../../shared/lighting/timecode.ts';
import { isNumberInRange } from '../../../../shared/lighting/values.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { type TimecodeFrame, timecodeFrame } from './frame.ts';

const WORD = 80;
const SYNC = 16;
/** Ends a word. The first bit on the wire is the highest here. */
const ltcSyncWord = 0b0011_1111_1111_1101;
const reversedSyncWord = 0b1011_1111_1111_1100;
const DROP_FRAME_BIT = 10;

const readBitsLsbFirst = (bits: readonly number[], start: number, count: number): number =>
  bits.slice(start, start + count).reduce((sum, bit, place) => sum | (bit << place), 0);

/** Finds words among bits, played forwards or backwards. What is no word of its rate is passed over. */
export class LtcBitDecoder {
  readonly #code: number;
  /** The last 80 bits; `#next` is the place of the oldest. */
  readonly #ring = new Uint8Array(WORD);
  #next = 0;
  #held = 0;
  // Both ends of the ring as numbers: a search for the rate pushes eight million bits.
  #newest = 0;
  #oldest = 0;
  #previous: TimecodeFrame | undefined;

  constructor(rateCode: number) {
    this.#code = rateCode;
  }

  /** The frame that this bit completes. */
  push(bit: 0 | 1, now: number): TimecodeFrame | undefined {
    this.#ring[this.#next] = bit;
    this.#next = (this.#next + 1) % WORD;
    this.#newest = ((this.#newest << 1) | bit) & 0xffff;
    this.#oldest = ((this.#oldest << 1) | (this.#ring[(this.#next + SYNC - 1) % WORD] ?? 0)) & 0xffff;
    if (++this.#held < WORD) return undefined;
    if (this.#newest === ltcSyncWord) return this.#decodeLtcWord('forward', now);
    return this.#oldest === reversedSyncWord ? this.#decodeLtcWord('reverse', now) : undefined;
  }

  /** What was pushed so far is part of no word. */
  reset(): void {
    this.#held = 0;
  }

  #decodeLtcWord(direction: 'forward' | 'reverse', now: number): TimecodeFrame | undefined {
    const placeOf = (bit: number) => (this.#next + (direction === 'forward' ? bit : WORD - 1 - bit)) % WORD;
    if ((this.#ring[placeOf(DROP_FRAME_BIT)] === 1) !== timecodeRate(this.#code).drop) return undefined;
    const bits = Array.from({ length: WORD - SYNC }, (_, bit) => this.#ring[placeOf(bit)] ?? 0);
    const decimal = (start: number, tensBits: number): number => {
      const units = readBitsLsbFirst(bits, start, 4);
      return units > 9 ? Number.NaN : units + 10 * readBitsLsbFirst(bits, start + 8, tensBits);
    };
    const label = { hours: decimal(48, 2), minutes: decimal(32, 3), seconds: decimal(16, 3), frames: decimal(0, 2) };
    const frame = timecodeFrame(label, this.#code, direction, now, this.#previous);
    if (!frame) return undefined;
    this.#previous = frame;
    this.#held = SYNC;
    return frame;
  }
}

export type LtcPcmAnalysis = {
  /** Never empty. At most the first 200. */
  readonly frames: readonly TimecodeFrame[];
  /** Half the swing, of full scale. */
  readonly peak: number;
  readonly sampleRate: number;
};

export const isLtcSampleRate = (rate: number): boolean => isNumberInRange(rate, 8000, 192_000);
export const LONGEST_LTC_SECONDS = 120;

const MOST_STARTS = 512;
const MOST_BITS = 200 * WORD;
const ENOUGH_FRAMES = 3;
/** How far the grid moves towards each edge, in cells: more than two recorders' clocks differ, far less than two frame rates do. */
const LEAN = 0.005;

export function demodulateLtcPcm(samples: Float32Array, sampleRate: number, rateCode: number): LtcPcmAnalysis {
  refuseUnless(isLtcSampleRate(sampleRate), 'Invalid LTC PCM settings');
  let [least, most] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const sample of samples) {
    least = Math.min(least, sample);
    most = Math.max(most, sample);
  }
  const peak = (most - least) / 2;
  refuseUnless(
    Number.isFinite(peak) && samples.length <= sampleRate * LONGEST_LTC_SECONDS,
    'Invalid or excessive LTC PCM data',
  );
  refuseUnless(peak >= 0.01, 'LTC PCM signal level is too low');

  const threshold = least + peak;
  const isHigh = (at: number): boolean => (samples[Math.min(samples.length - 1, Math.floor(at))] ?? 0) >= threshold;
  const starts: number[] = [];
  for (let at = 1; at < samples.length && starts.length < MOST_STARTS; at++) {
    if (isHigh(at) !== isHigh(at - 1)) starts.push(at);
  }
  refuseUnless(starts.length >= 2, 'LTC PCM has no usable transitions');

  const cell = sampleRate / (timecodeRate(rateCode).exact * WORD);
  function framesFrom(start: number): TimecodeFrame[] {
    const decoder = new LtcBitDecoder(rateCode);
    const found: TimecodeFrame[] = [];
    for (let count = 0, at = start; count < MOST_BITS && at + 0.75 * cell < samples.length; count++) {
      const secondHalf = isHigh(at + 0.75 * cell);
      const bit = isHigh(at + 0.25 * cell) === secondHalf ? 0 : 1;
      at += cell;
      const frame = decoder.push(bit, (at * 1000) / sampleRate);
      if (frame) found.push(frame);
      // Every cell ends in an edge. A grid that didn't keep to them would read labels that were never sent.
      if (isHigh(at + 0.25 * cell) !== secondHalf) at += (isHigh(at) === secondHalf ? LEAN : -LEAN) * cell;
      else {
        decoder.reset();
        at += cell / 2;
      }
    }
    return found;
  }

  // A transition may be the middle of a one, where no cell begins.
  let frames: readonly TimecodeFrame[] = [];
  for (const start of starts) {
    const found = framesFrom(start);
    if (found.length > frames.length) frames = found;
    if (frames.length >= ENOUGH_FRAMES) break;
  }
  refuseUnless(frames.length > 0, 'No valid LTC frames found in PCM data');
  return { frames, peak, sampleRate };
}
