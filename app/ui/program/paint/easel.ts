import type { Frames } from '../media/frames.ts';
import type { Size } from '../model/layer-media.ts';
import { paintStrokes, type Stroke } from './stroke.ts';

/** A picture in pixels. Its strokes are asked for when its turn has come: on a slow computer most never are. */
export type Wanted = Size & { strokes(): Iterable<Stroke> };

/** Counted in the order in which they were begun. */
export type Begun = Wanted & { readonly count: number; readonly begunAt: number };

type Done = { readonly count: number; readonly image: ImageBitmap };

/** One to spare evens out a worker that is now early and now late. More would only make the picture lag. */
const MOST_DONE = 2;

/** A canvas whose pictures may be painted elsewhere. It shows them in their order, one with each frame. */
export class Easel {
  /** Only the newest is worth painting. */
  wanted: Wanted | undefined;
  /** Milliseconds: when the last picture was begun, and how long one takes to come back. */
  begunAt = 0;
  takes = 0;
  readonly #canvas: HTMLCanvasElement;
  readonly #frames: Pick<Frames, 'listen'>;
  #stopFrames: (() => void) | undefined;
  #done: readonly Done[] = [];
  #begun = 0;
  #shown = 0;
  #isUrgent = true;

  constructor(canvas: HTMLCanvasElement, frames: Pick<Frames, 'listen'>) {
    this.#canvas = canvas;
    this.#frames = frames;
  }

  /** What the canvas shows, at first nothing, must not be seen: the next picture can't wait for a worker. */
  get isUrgent(): boolean {
    return this.#isUrgent;
  }

  urge(): void {
    this.#isUrgent = true;
  }

  begin(wanted: Wanted): Begun {
    this.wanted = undefined;
    this.#isUrgent = false;
    this.#begun += 1;
    this.begunAt = performance.now();
    return { ...wanted, count: this.#begun, begunAt: this.begunAt };
  }

  /** The page waits for it. */
  paint(picture: Begun): void {
    const context = this.#turnTo(picture.count, picture);
    if (context) paintStrokes(context, picture.strokes());
  }

  receive({ count, begunAt }: Begun, image: ImageBitmap): void {
    this.takes += 0.2 * (performance.now() - begunAt - this.takes);
    const done = [...this.#done, { count, image }].sort((a, b) => a.count - b.count);
    for (const { image: overtaken } of done.slice(0, -MOST_DONE)) overtaken.close();
    this.#done = done.slice(-MOST_DONE);
    this.#stopFrames ??= this.#frames.listen(() => this.#showNext());
  }

  /** Whatever still comes is too late. */
  close(): void {
    this.#shown = Infinity;
  }

  #showNext(): void {
    const [next, ...later] = this.#done;
    this.#done = later;
    if (!next) {
      this.#stopFrames?.();
      this.#stopFrames = undefined;
      return;
    }
    const context = this.#turnTo(next.count, next.image);
    context?.reset();
    context?.drawImage(next.image, 0, 0);
    next.image.close();
    if (!context) this.#showNext();
  }

  /** Nothing for a picture that a newer one has overtaken. */
  #turnTo(count: number, { width, height }: Size): CanvasRenderingContext2D | null {
    if (count < this.#shown) return null;
    this.#shown = count;
    const canvas = this.#canvas;
    // Not before: a new size empties it.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    return canvas.getContext('2d');
  }
}
