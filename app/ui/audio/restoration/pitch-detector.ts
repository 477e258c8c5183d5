const SIZE = 512;
const LONGEST_LAG = 480;
/** A dip of the difference below this is a period. */
const PERIODIC = 0.18;

/** Finds the pitch of one voice, by how little the sound differs from itself some samples later. */
export class PitchDetector {
  /** To be filled before `detect`: the latest sound, thinned out to the detector's rate. */
  readonly analysis = new Float64Array(SIZE);
  /** 0 without a voice. */
  hz = 0;
  confidence = 0;
  readonly #rate: number;
  readonly #difference = new Float64Array(LONGEST_LAG + 1);

  constructor(rate: number) {
    this.#rate = rate;
  }

  /** `low` and `high` in Hz; `floor` is linear. */
  detect(low: number, high: number, floor: number): void {
    this.hz = this.confidence = 0;
    if (this.#variance() < floor * floor) return;
    const longest = Math.min(LONGEST_LAG, Math.ceil(this.#rate / low));
    this.#compare(longest);
    for (let lag = Math.max(2, Math.floor(this.#rate / high)); lag < longest; lag++) {
      const before = this.#difference[lag - 1] ?? 0;
      const here = this.#difference[lag] ?? 0;
      const after = this.#difference[lag + 1] ?? 0;
      if (here >= PERIODIC || here > before || here >= after) continue;
      // The lowest point of the parabola through the three.
      const bend = before - 2 * here + after;
      this.hz = this.#rate / (lag + (bend > 1e-12 ? (0.5 * (before - after)) / bend : 0));
      this.confidence = 1 - here;
      return;
    }
  }

  #variance(): number {
    let sum = 0;
    let squares = 0;
    for (let index = 0; index < SIZE; index++) {
      sum += this.analysis[index] ?? 0;
      squares += (this.analysis[index] ?? 0) ** 2;
    }
    return squares / SIZE - (sum / SIZE) ** 2;
  }

  /** Each lag's difference, over the mean of those up to it. */
  #compare(longest: number): void {
    const { analysis } = this;
    let running = 0;
    for (let lag = 1; lag <= longest; lag++) {
      let sum = 0;
      for (let index = 0; index < SIZE - longest; index++) {
        sum += ((analysis[index] ?? 0) - (analysis[index + lag] ?? 0)) ** 2;
      }
      running += sum;
      this.#difference[lag] = running === 0 ? 1 : (sum * lag) / running;
    }
  }
}
