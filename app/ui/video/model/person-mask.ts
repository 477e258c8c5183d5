import { clamp } from '../../../shared/clamp.ts';

/** The size of the frames that the model takes, and of the masks that it gives. */
export const ANALYSIS_SIZE = { width: 256, height: 144 } as const;

/** Where a person is: a byte a pixel, row by row from the top; 255 for sure. */
export type PersonMask = {
  readonly bytes: Uint8Array;
  readonly width: number;
  readonly height: number;
  /** When it arrived, by the window's own clock. */
  readonly at: number;
};

const SLOW_MS = 180;
const MOST_SLOW = 3;

/** The cut-out gives up rather than slow the show. */
export class PersonAnalysisPacer {
  /** Milliseconds between two analyses. */
  interval = 167;
  #slow = 0;
  #blocked = false;

  /** Hears how long a mask took, and tells whether to go on. */
  update(milliseconds: number): boolean {
    this.#slow = Math.max(0, this.#slow + (milliseconds > SLOW_MS ? 1 : -1));
    this.interval = clamp(5 * milliseconds, 167, 500);
    this.#blocked ||= this.#slow >= MOST_SLOW;
    return !this.#blocked;
  }
}
