import { Alarm } from '../../../shared/waiting.ts';

/** Lets a step run at once after a rest, and otherwise once more when the rest is over, however often it is asked for. */
export class Pace {
  readonly #restMs: number;
  readonly #step: () => void;
  #last = -Infinity;
  readonly #waiting = new Alarm();

  constructor(restMs: number, step: () => void) {
    this.#restMs = restMs;
    this.#step = step;
  }

  ask(): void {
    // Measured, not left to the timer: in a hidden window a timer may come a second late.
    const left = this.#last + this.#restMs - performance.now();
    if (left <= 0) this.#run();
    else if (!this.#waiting.isSet) this.#waiting.set(left, () => this.#run());
  }

  /** What still waits runs now. */
  flush(): void {
    if (this.#waiting.isSet) this.#run();
  }

  cancel(): void {
    this.#waiting.stop();
  }

  #run(): void {
    this.cancel();
    this.#last = performance.now();
    this.#step();
  }
}
