/** Lets a step run at once after a rest, and otherwise once more when the rest is over, however often it is asked for. */
export class Pace {
  readonly #restMs: number;
  readonly #step: () => void;
  #last = -Infinity;
  #waiting: ReturnType<typeof setTimeout> | undefined;

  constructor(restMs: number, step: () => void) {
    this.#restMs = restMs;
    this.#step = step;
  }

  ask(): void {
    // Measured, not left to the timer: in a hidden window a timer may come a second late.
    const left = this.#last + this.#restMs - performance.now();
    if (left <= 0) this.#run();
    else this.#waiting ??= setTimeout(() => this.#run(), left);
  }

  /** What still waits runs now. */
  flush(): void {
    if (this.#waiting !== undefined) this.#run();
  }

  cancel(): void {
    clearTimeout(this.#waiting);
    this.#waiting = undefined;
  }

  #run(): void {
    this.cancel();
    this.#last = performance.now();
    this.#step();
  }
}
