// A page and Node both have these, and this folder is checked without either.
declare function setTimeout(run: () => void, ms?: number): unknown;
declare function clearTimeout(timer: unknown): void;
declare function setInterval(run: () => void, ms: number): unknown;
declare function clearInterval(timer: unknown): void;

/** How long to rest after each try, and when to give up: never, unless it says so. */
export type Patience = { readonly restMs: number; readonly tries?: number; readonly forMs?: number };

export const wait = (ms?: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** What the work gives, or nothing when it takes longer. It goes on all the same. */
export async function within<T>(ms: number, work: Promise<T>): Promise<T | undefined> {
  const alarm = new Alarm();
  const late = new Promise<undefined>((resolve) => alarm.set(ms, () => resolve(undefined)));
  return Promise.race([work, late]).finally(() => alarm.stop());
}

/** Looks again and again, and gives what it finds, or the last that it saw when the patience ends. */
export async function until<T>(patience: Patience, look: () => T | Promise<T>): Promise<T> {
  const mayGoOn = limitOf(patience);
  for (;;) {
    const found = await look();
    if (found || !mayGoOn()) return found;
    await wait(patience.restMs);
  }
}

/** Does again what has failed, unless it failed for good. When the patience ends, the last failure is passed on. */
export async function tryAgain<T>(
  patience: Patience,
  work: () => T | Promise<T>,
  isPassing: (problem: unknown) => boolean = () => true,
): Promise<T> {
  const mayGoOn = limitOf(patience);
  for (;;) {
    try {
      return await work();
    } catch (problem) {
      if (!isPassing(problem) || !mayGoOn()) throw problem;
    }
    await wait(patience.restMs);
  }
}

function limitOf({ tries = Number.POSITIVE_INFINITY, forMs = Number.POSITIVE_INFINITY }: Patience): () => boolean {
  const latest = Date.now() + forMs;
  let count = 0;
  return () => {
    count += 1;
    return count < tries && Date.now() < latest;
  };
}

const LONGEST_PAUSE_MS = 15_000;

/** Before what has ended is started again: none if it had lasted, and ever longer while it doesn't last. */
export function growingPause(pauseBefore: number, lastedMs: number): number {
  return lastedMs > LONGEST_PAUSE_MS ? 0 : Math.min(LONGEST_PAUSE_MS, pauseBefore * 2 || 250);
}

/** One round after the other, with a rest between them. One that fails is the last, and its failure is passed on. */
export async function repeat(restMs: number, isWanted: () => boolean, round: () => unknown): Promise<void> {
  while (isWanted()) {
    await round();
    await wait(restMs);
  }
}

/** Asks at once and then on every beat, but never while an answer is still due. Ends with the returned function. */
export function poll(everyMs: number, ask: () => unknown): () => void {
  let isAsking = false;
  const beat = async (): Promise<void> => {
    if (isAsking) return;
    isAsking = true;
    try {
      await ask();
    } finally {
      isAsking = false;
    }
  };
  const timer = setInterval(beat, everyMs);
  void beat();
  return () => clearInterval(timer);
}

/**
 * Rings once. Set anew, it forgets the time before: for what waits until a hand rests. After `atMostMs` it rings all the
 * same, for a hand that never does.
 */
export class Alarm {
  #timer: unknown;
  #latest = 0;

  get isSet(): boolean {
    return this.#timer !== undefined;
  }

  set(ms: number, ring: () => void, atMostMs = Number.POSITIVE_INFINITY): void {
    if (!this.isSet) this.#latest = Date.now() + atMostMs;
    this.stop();
    const wake = () => {
      this.#timer = undefined;
      ring();
    };
    this.#timer = setTimeout(wake, Math.min(ms, this.#latest - Date.now()));
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }
}
