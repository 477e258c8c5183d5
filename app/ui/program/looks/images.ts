/** Gives a picture once it has come. */
export type FindImage = (address: string) => HTMLImageElement | undefined;

const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 60_000;

type Entry = { image: HTMLImageElement | null; pause: number };

/** Every image of this window, by address: loaded once, tried again with growing pauses while it fails. */
export class ImageCache {
  readonly #entries = new Map<string, Entry>();
  readonly #listeners = new Set<() => void>();
  #arrived = 0;

  readonly find: FindImage = (address) => {
    const entry = this.#entries.get(address);
    if (entry) return entry.image ?? undefined;
    if (address) this.#load(address, FIRST_PAUSE_MS);
    return undefined;
  };

  /** Counts up with every image that comes: what was painted without it has to be painted again. */
  readonly arrived = (): number => this.#arrived;

  readonly onArrival = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  #load(address: string, pause: number): void {
    const entry: Entry = { image: null, pause };
    this.#entries.set(address, entry);
    const image = new Image();
    image.crossOrigin = 'anonymous';
    image.onload = () => {
      entry.image = image;
      this.#arrived += 1;
      for (const listener of this.#listeners) listener();
    };
    image.onerror = () => setTimeout(() => this.#load(address, Math.min(LONGEST_PAUSE_MS, 2 * pause)), pause);
    image.src = address;
  }
}

export const imageCache = new ImageCache();
