import { Alarm } from '../../../shared/waiting.ts';
import type { Engine, EngineMaker } from '../engines.ts';
import { setAside } from '../stored.ts';
import type { KeyValueStore } from './storage.ts';

/** Somebody may make room on the disk without touching the console. */
const RETRY_MS = 10_000;
/** After another value found room. Not at once: what was refused may be large, and a fader may be moving. */
const ROOM_MS = 500;

/** Writes what must not be lost: a value that is refused is tried again until it, or a newer one, is stored. */
export class StoreWriter implements Engine {
  readonly #storage: KeyValueStore;
  readonly #refused: (problem: unknown) => void;
  /** The newest value of each key that isn't on the disk yet. */
  readonly #unwritten = new Map<string, unknown>();
  readonly #failed = new Set<string>();
  /** What lies under these keys can't be read, and stays there until a copy of it is safe. */
  readonly #unreadable = new Map<string, unknown>();
  readonly #retrying = new Alarm();
  #closed = false;

  /** `refused` hears the first failure, and `null` when everything is stored again. */
  constructor(storage: KeyValueStore, refused: (problem: unknown) => void = () => {}) {
    this.#storage = storage;
    this.#refused = refused;
  }

  /** Keeps a copy of what can't be read, before anything takes its place. */
  setAside(key: string, value: unknown): void {
    this.#unreadable.set(key, value);
    // Tried again, and told, with the next write of the key.
    this.#copyAside(key).catch(() => {});
  }

  async write(key: string, value: unknown): Promise<void> {
    this.#unwritten.set(key, value);
    try {
      if (this.#unreadable.has(key)) await this.#copyAside(key);
      if (this.#unwritten.get(key) !== value) return;
      await this.#storage.set(key, value);
    } catch (problem) {
      // A newer value got through meanwhile.
      if (!this.#unwritten.has(key)) return;
      if (this.#failed.size === 0 && !this.#closed) this.#refused(problem);
      this.#failed.add(key);
      this.#retryIn(RETRY_MS);
      return;
    }
    if (this.#unwritten.get(key) === value) this.#unwritten.delete(key);
    const mended = this.#failed.delete(key);
    if (this.#failed.size > 0) this.#retryIn(ROOM_MS);
    else if (mended && !this.#closed) this.#refused(null);
  }

  /** Tries now what was refused. */
  retry(): void {
    this.#retrying.stop();
    for (const key of this.#failed) void this.write(key, this.#unwritten.get(key));
  }

  close(): void {
    this.#closed = true;
    this.retry();
  }

  async #copyAside(key: string): Promise<void> {
    await setAside(this.#storage, key, this.#unreadable.get(key));
    this.#unreadable.delete(key);
  }

  #retryIn(ms: number): void {
    if (!this.#closed) this.#retrying.set(ms, () => this.retry());
  }
}

/** A production brings its own, which tells the operator about a full disk. */
export const storeWriter: EngineMaker<StoreWriter> = (_, { storage }) => new StoreWriter(storage);
