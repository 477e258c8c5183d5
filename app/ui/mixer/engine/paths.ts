import { SeamlessDelay, unplug } from '../../audio/seamless-delay.ts';
import { atSoundTime } from '../../audio/sound-time.ts';
import { glide } from './glide.ts';

export const LONGEST_DELAY = 180;
const GLIDE = 0.015;
/** By then a gain that glides to 0 can't be heard any more. */
const FADED = 10 * GLIDE;

/** The browser's own limit lies just beneath. */
export const pathDelay = (from: AudioNode, to: AudioNode): SeamlessDelay =>
  new SeamlessDelay(from, to, LONGEST_DELAY - 1e-6);

/** A way from one node to another, at a linear level and so many seconds late. */
export type Path = { readonly from: AudioNode; readonly to: AudioNode; readonly level: number; readonly delay: number };

class Link {
  readonly from: AudioNode;
  readonly to: AudioNode;
  readonly #gain: GainNode;
  readonly #delay: SeamlessDelay;

  constructor({ from, to }: Path) {
    const { context } = from;
    this.from = from;
    this.to = to;
    this.#gain = new GainNode(context);
    this.#delay = pathDelay(from.connect(this.#gain), to);
    // What is joined to sound that runs comes in as softly as it goes.
    if (context.currentTime > 0) glide(context, this.#gain.gain, 0, GLIDE);
  }

  set({ level, delay }: Path): void {
    this.#delay.set(delay);
    glide(this.from.context, this.#gain.gain, level, GLIDE);
  }

  close(): void {
    const { context } = this.from;
    glide(context, this.#gain.gain, 0, GLIDE);
    atSoundTime(this.to, context.currentTime + FADED, () => {
      unplug(this.from, this.#gain);
      this.#delay.close();
    });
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
