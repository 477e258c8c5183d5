const QUIET_MS = 60_000;

/** How often plug-ins stopped or came too late. On a computer that is too busy that may be many times a second: it is told less often. */
export class LateCount {
  total = 0;
  #toldAt = Number.NEGATIVE_INFINITY;

  add(tell: () => void): void {
    this.total += 1;
    const now = performance.now();
    if (now - this.#toldAt < QUIET_MS) return;
    this.#toldAt = now;
    tell();
  }
}
