import { clamp } from '../../../../shared/clamp.ts';

const LONGEST_BEAT_MS = 2000;
const SHORTEST_BEAT_MS = 250;
const MOST_TAPS = 5;

export class TapTempo {
  #taps: readonly number[] = [];

  /** In BPM, from the second tap on. A pause begins anew, and a bouncing pad isn't counted. */
  tap(now: number): number | undefined {
    const since = now - (this.#taps.at(-1) ?? Number.NEGATIVE_INFINITY);
    if (since < SHORTEST_BEAT_MS) return undefined;
    this.#taps = since > LONGEST_BEAT_MS ? [now] : [...this.#taps, now].slice(-MOST_TAPS);
    const [first = now, ...later] = this.#taps;
    return later.length > 0 ? clamp((60_000 * later.length) / (now - first), 30, 240) : undefined;
  }
}
