import { keep } from '../../shared/keep.ts';
import type { Loose } from '../../shared/record.ts';

/** A value outside the store: what ticks, or lives only as long as a gesture. Only those who show it hear of it. */
export class Signal<T> {
  #value: T;
  readonly #listeners = new Set<() => void>();

  constructor(value: T) {
    this.#value = value;
  }

  readonly get = (): T => this.#value;

  set(value: T): void {
    if (Object.is(value, this.#value)) return;
    this.#value = value;
    for (const listener of [...this.#listeners]) listener();
  }

  /** Of a record: its other fields stay. What equals the old keeps its identity, and draws nothing anew. */
  change<R extends Loose>(this: Signal<R>, part: Partial<R>): void {
    const before = this.get();
    this.set(keep(before, { ...before, ...part }));
  }

  /** Ends with the returned function. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  };
}
