import { keep } from '../../../shared/keep.ts';
import { Signal } from '../../shell/signal.ts';
import type { Size } from '../model/layer-media.ts';
import { pictureHeight, pictureWidth } from '../scene/scene.ts';
import type { ImageOrder, ImageReply } from './image-worker.ts';

export type LoadedImage = Size & { readonly source: HTMLImageElement | ImageBitmap };

/** Gives a picture once it has come. */
export type FindImage = (address: string) => LoadedImage | undefined;

const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 60_000;
/** Of the sharpest outputs. */
const LARGEST: Size = { width: 2 * pictureWidth, height: 2 * pictureHeight };
/** Pixels: eight of the largest. What was painted with an image no longer needs it. */
const MOST_KEPT = 8 * LARGEST.width * LARGEST.height;
/** An image that was just asked for is needed, however many there are. */
const LEAST_KEPT_MS = 10_000;

type Entry = { image: LoadedImage | null; pause: number; askedAt: number; isPausing: boolean };

/**
 * The images of this window, by address: decoded in a worker, since a phone's photo would hold the page for seconds, and
 * tried again with growing pauses while they fail.
 */
export class ImageCache {
  /** The addresses of drawings that hold pictures or filters: nobody waits for them. */
  readonly refused = new Signal<readonly string[]>([]);
  readonly #entries = new Map<string, Entry>();
  readonly #listeners = new Set<() => void>();
  #worker: Worker | undefined;
  #arrived = 0;

  readonly find: FindImage = (address) => {
    const entry = this.#entries.get(address);
    if (entry) {
      entry.askedAt = performance.now();
      return entry.image ?? undefined;
    }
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
    this.#entries.set(address, { image: null, pause, askedAt: performance.now(), isPausing: false });
    this.#ask({ address, largest: LARGEST });
  }

  #ask(order: ImageOrder): void {
    this.#worker ??= this.#start();
    this.#worker.postMessage(order);
  }

  #start(): Worker {
    const worker = new Worker(new URL('./image-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data: { address, image } }: MessageEvent<ImageReply>) => {
      const refused = this.refused.get();
      const others = refused.filter((one) => one !== address);
      this.refused.set(keep(refused, image === 'refused' ? [...others, address] : others));
      if (image instanceof Blob) this.#draw(address, image);
      else if (image instanceof ImageBitmap) {
        this.#receive(address, { source: image, width: image.width, height: image.height });
      } else this.#tryLater(address);
    };
    // Its script can be lost on the way, as any file.
    worker.onerror = () => {
      this.#worker = undefined;
      for (const address of this.#entries.keys()) this.#tryLater(address);
    };
    return worker;
  }

  #draw(address: string, drawing: Blob): void {
    const image = new Image();
    const file = URL.createObjectURL(drawing);
    image.onload = () => {
      URL.revokeObjectURL(file);
      this.#receive(address, { source: image, width: image.naturalWidth, height: image.naturalHeight });
    };
    image.onerror = () => {
      URL.revokeObjectURL(file);
      this.#tryLater(address);
    };
    image.src = file;
  }

  #tryLater(address: string): void {
    const entry = this.#entries.get(address);
    if (!entry || entry.image || entry.isPausing) return;
    entry.isPausing = true;
    setTimeout(() => this.#load(address, Math.min(LONGEST_PAUSE_MS, 2 * entry.pause)), entry.pause);
  }

  #receive(address: string, image: LoadedImage): void {
    const entry = this.#entries.get(address);
    if (entry) Object.assign(entry, { image, askedAt: performance.now() });
    this.#forgetOldest();
    this.#arrived += 1;
    for (const listener of this.#listeners) listener();
  }

  #forgetOldest(): void {
    let kept = 0;
    for (const [address, { image, askedAt }] of [...this.#entries].sort(([, a], [, b]) => b.askedAt - a.askedAt)) {
      if (!(image?.source instanceof ImageBitmap)) continue;
      kept += image.width * image.height;
      if (kept <= MOST_KEPT || performance.now() - askedAt < LEAST_KEPT_MS) continue;
      image.source.close();
      this.#entries.delete(address);
    }
  }
}

export const imageCache = new ImageCache();
