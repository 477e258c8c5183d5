import { glide } from './glide.ts';

export const LONGEST_DELAY = 180;
/** So that a latency can grow a little without a new delay line. */
const SPARE_DELAY = 0.25;
const GLIDE = 0.015;

/** A way from one node to another, at a linear level and so many seconds late. */
export type Path = { readonly from: AudioNode; readonly to: AudioNode; readonly level: number; readonly delay: number };

class Link {
  readonly from: AudioNode;
  readonly to: AudioNode;
  readonly #gain: GainNode;
  #line: DelayNode | undefined;
  #capacity = 0;

  constructor({ from, to }: Path) {
    this.from = from;
    this.to = to;
    this.#gain = new GainNode(from.context);
    from.connect(this.#gain).connect(to);
  }

  set({ level, delay }: Path): void {
    const { context } = this.from;
    // A delay between two samples would dull the sound.
    const seconds = Math.round(delay * context.sampleRate) / context.sampleRate;
    if (seconds > this.#capacity) {
      this.#capacity = Math.min(seconds + SPARE_DELAY, LONGEST_DELAY - 1e-6);
      this.#line?.disconnect();
      this.#line = new DelayNode(context, { maxDelayTime: this.#capacity });
      this.#gain.disconnect();
      this.#gain.connect(this.#line).connect(this.to);
    }
    if (this.#line) glide(context, this.#line.delayTime, seconds, GLIDE);
    glide(context, this.#gain.gain, level, GLIDE);
  }

  close(): void {
    try {
      this.from.disconnect(this.#gain);
    } catch {
      // Its strip has gone already.
    }
    this.#gain.disconnect();
    this.#line?.disconnect();
  }
}

/** Connections by name. Only what differs from the last time is touched, so the others play on undisturbed. */
export class Paths {
  readonly #links = new Map<string, Link>();

  set(paths: ReadonlyMap<string, Path>): void {
    for (const [key, link] of this.#links) {
      const path = paths.get(key);
      if (path?.from === link.from && path.to === link.to) continue;
      link.close();
      this.#links.delete(key);
    }
    for (const [key, path] of paths) {
      const link = this.#links.get(key) ?? new Link(path);
      this.#links.set(key, link);
      link.set(path);
    }
  }

  close(): void {
    this.set(new Map());
  }
}
