import { HttpRefusal } from './requests.ts';

const ALLOWED = 10;
const PAUSE_MS = 15 * 60_000;

/** Ten tries of one thing by one asker, such as the password of an account; then a pause. */
export class Attempts {
  readonly #now: () => number;
  readonly #made = new Map<string, { readonly count: number; readonly until: number }>();

  constructor(now: () => number) {
    this.#now = now;
  }

  /** Counts an attempt before its password is tried, so that a hundred at once count too. */
  take(key: string): void {
    const now = this.#now();
    for (const [old, { until }] of this.#made) if (until <= now) this.#made.delete(old);
    const { count, until } = this.#made.get(key) ?? { count: 0, until: now + PAUSE_MS };
    if (count >= ALLOWED) {
      throw new HttpRefusal(429, `Too many attempts. Try again in ${Math.ceil((until - now) / 60_000)} minutes.`);
    }
    this.#made.set(key, { count: count + 1, until });
  }

  succeeded(key: string): void {
    this.#made.delete(key);
  }
}
