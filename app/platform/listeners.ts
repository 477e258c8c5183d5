import type { Ending } from './platform.ts';

type Events = Record<string, (...args: never[]) => unknown>;

/** The listeners of one thing, by event. Each call gives the listeners' answers: some events can be refused. */
export class Listeners<E extends Events> {
  readonly #sets = new Map<keyof E, Set<E[keyof E]>>();

  on<K extends keyof E>(event: K, listener: E[K]): Ending {
    const set = this.#sets.get(event) ?? new Set();
    this.#sets.set(event, set.add(listener));
    return () => set.delete(listener);
  }

  emit<K extends keyof E>(event: K, ...args: Parameters<E[K]>): readonly unknown[] {
    return [...(this.#sets.get(event) ?? [])].map((listener) => listener(...args));
  }
}
