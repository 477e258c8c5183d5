/** Sound below this isn't missed. */
const AUDIBLE = 1e-4;

/** Tells gaps that are heard from blocks that nobody had asked for, or that hold only silence. */
export class GapWatch {
  /** Blocks of the present gap. */
  length = 0;
  #first: number | undefined;
  #peak = 0;
  #wasAudible = false;
  #isTold = false;

  /** Other plug-ins take over, or the old blocks were thrown away. It counts from the first that comes back. */
  reset(): void {
    this.#first = undefined;
    this.length = 0;
  }

  answered(block: number): void {
    this.#first ??= block;
  }

  /** A sample that is played, from a block or in its place. */
  hear(sample: number): void {
    this.#peak = Math.max(this.#peak, Math.abs(sample));
  }

  /** Once for each block that was due, after its samples. Answers whether a gap is heard that wasn't before. */
  finish(block: number, isThere: boolean): boolean {
    const isAudible = this.#peak > AUDIBLE;
    this.#peak = 0;
    const isMissing = !isThere && this.#first !== undefined && block > this.#first;
    // An instrument is silent in its gaps: the sound before or after tells.
    const isHeard = (isMissing || this.length > 0) && !this.#isTold && (isAudible || this.#wasAudible);
    this.length = isMissing ? this.length + 1 : 0;
    this.#isTold = isMissing && (isHeard || this.#isTold);
    if (!isMissing) this.#wasAudible = isAudible;
    return isHeard;
  }
}
