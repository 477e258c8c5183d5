import { sameContent } from '../../../shared/keep.ts';
import { notePainted } from '../../video/engine/live-frames.ts';
import type { ShaderSource } from '../scene/scene-layer.ts';
import { type Frames, framesOf } from './frames.ts';
import type { ShaderFrame } from './shader-renderer.ts';
import type { ShaderReply } from './shader-worker.ts';

/**
 * Milliseconds of drawing for each frame. A computer that doesn't manage a whole picture in this time, for want of a
 * graphics processor, draws in every second frame, and as fine as it can in that time.
 */
const BUDGET = 11;
const REST_MS = 2000;
const WHOLE = 1920 * 1080;
const coarseness = [1, 1.25, 1.5, 2, 2.5, 3, 3.5, 4, 5, 6, 8];
/** Seconds, after which the time of a pattern turns round: larger ones would make it coarse. */
const TURN = 3600;

/** One moving background, whatever number of canvases shows it: they all show the same frame. */
type Pattern = {
  readonly source: ShaderSource;
  /** Added to its time, so that another speed goes on from where the last one was. */
  readonly ahead: number;
  readonly views: Set<ShaderView>;
  /** The time that was drawn last. */
  drawn: number | null;
};

/** With the views that wanted it: under a moving slider they have gone on to the next pattern before it comes. */
type Asked = { readonly views: readonly ShaderView[]; readonly frame: ShaderFrame };

/** A canvas that shows a moving background. */
export class ShaderView {
  pattern: Pattern | undefined;
  /** The pixels that it takes on the screen. */
  width = 0;
  height = 0;
  readonly #canvas: HTMLCanvasElement;
  readonly #pictures: ShaderPictures;
  readonly #painted: (() => void) | undefined;

  constructor(canvas: HTMLCanvasElement, pictures: ShaderPictures, painted?: () => void) {
    this.#painted = painted;
    this.#canvas = canvas;
    this.#pictures = pictures;
  }

  update(source: ShaderSource, width: number, height: number): void {
    if (this.width === width && this.height === height && sameContent(this.pattern?.source, source)) return;
    this.width = width;
    this.height = height;
    this.#pictures.move(this, source);
  }

  close(): void {
    this.#pictures.move(this, undefined);
  }

  /** Takes its frame out of all that were drawn together. */
  paint(picture: ImageBitmap, top: number, { width, height, params: { blur } }: ShaderFrame): void {
    const canvas = this.#canvas;
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    const context = canvas.getContext('2d', { alpha: false });
    if (!context) return;
    context.filter = blur > 0 ? `blur(${(blur * width) / 1920}px)` : 'none';
    context.drawImage(picture, 0, top, width, height, 0, 0, width, height);
    notePainted(canvas);
    this.#painted?.();
  }
}

/**
 * Draws every moving background of a window in a worker, with one graphics context. The window never waits for it: a
 * slow frame delays the next one of the pattern and nothing else.
 */
export class ShaderPictures {
  readonly #patterns = new Set<Pattern>();
  readonly #frames: Frames;
  #stopFrames: (() => void) | undefined;
  #worker: Worker | undefined;
  /** What the worker is drawing. */
  #asked: readonly Asked[] = [];
  /** Milliseconds a pixel, as measured. The first frame is drawn coarse, to be there soon. */
  #cost = BUDGET / 100_000;
  #isSkipped = false;
  #restsUntil = 0;
  #askedAt = 0;

  constructor(frames: Frames) {
    this.#frames = frames;
  }

  /** `painted` hears of each frame that reaches the canvas. */
  open(canvas: HTMLCanvasElement, painted?: () => void): ShaderView {
    return new ShaderView(canvas, this, painted);
  }

  /** Lets a view show another pattern, or none. */
  move(view: ShaderView, source: ShaderSource | undefined): void {
    const before = view.pattern;
    const next = source && this.#patternOf(source, before);
    next?.views.add(view);
    if (next) next.drawn = null;
    view.pattern = next;
    if (before && before !== next) {
      before.views.delete(view);
      if (before.views.size === 0) this.#patterns.delete(before);
    }
    if (this.#patterns.size === 0) {
      this.#stopFrames?.();
      this.#stopFrames = undefined;
    } else {
      this.#stopFrames ??= this.#frames.listen((now) => this.#draw(now));
    }
  }

  /** For a timer that needs a new frame every so many milliseconds: a minimised window has no frames of its own. */
  keepPace(now: number, frameMs: number): void {
    if (now - this.#askedAt > frameMs / 2) this.#ask(now);
  }

  #patternOf(source: ShaderSource, before: Pattern | undefined): Pattern {
    for (const pattern of this.#patterns) if (sameContent(pattern.source, source)) return pattern;
    const goesOn = before?.source.since === source.since && before.source.still === source.still;
    const ahead = goesOn ? timeOf(before, Date.now()) - timeOf({ source, ahead: 0 }, Date.now()) : 0;
    const pattern: Pattern = { source, ahead, views: new Set(), drawn: null };
    this.#patterns.add(pattern);
    return pattern;
  }

  #draw(now: number): void {
    this.#isSkipped = this.#isSlow && !this.#isSkipped;
    if (!this.#isSkipped) this.#ask(now);
  }

  /** Asks for the newest frame of every pattern, unless the last ones are still being drawn. */
  #ask(now: number): void {
    if (this.#asked.length > 0 || now < this.#restsUntil) return;
    this.#askedAt = now;
    for (const pattern of this.#patterns) {
      const time = timeOf(pattern, now);
      if (time === pattern.drawn) continue;
      pattern.drawn = time;
      this.#asked = [...this.#asked, { views: [...pattern.views], frame: this.#frameOf(pattern, time) }];
    }
    if (this.#asked.length === 0) return;
    this.#worker ??= this.#start();
    this.#worker.postMessage(this.#asked.map(({ frame }) => frame));
  }

  get #isSlow(): boolean {
    return this.#cost * WHOLE > BUDGET;
  }

  #frameOf({ source: { style, params }, views }: Pattern, time: number): ShaderFrame {
    const width = Math.max(2, ...[...views].map((view) => Math.floor(view.width)));
    const height = Math.max(2, ...[...views].map((view) => Math.floor(view.height)));
    const allowed = ((this.#isSlow ? 2 : 1) * BUDGET) / this.#cost / this.#patterns.size;
    const coarse = coarseness.find((step) => (width * height) / step ** 2 <= allowed) ?? 8;
    return { style, params, time, width: Math.ceil(width / coarse), height: Math.ceil(height / coarse) };
  }

  #start(): Worker {
    const worker = new Worker(new URL('./shader-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<ShaderReply>) => this.#receive(data);
    worker.onerror = () => this.#giveUp();
    return worker;
  }

  /** A graphics driver that starts anew has no context for a while. Until then the last frames stay. */
  #giveUp(): void {
    this.#worker?.terminate();
    this.#worker = undefined;
    this.#asked = [];
    this.#restsUntil = Date.now() + REST_MS;
    for (const pattern of this.#patterns) pattern.drawn = null;
  }

  #receive({ picture, took }: ShaderReply): void {
    if (!picture) {
      this.#giveUp();
      return;
    }
    const asked = this.#asked;
    this.#asked = [];
    this.#cost += (took / (picture.width * picture.height) - this.#cost) * 0.1;
    let top = 0;
    for (const { views, frame } of asked) {
      for (const view of views) if (view.pattern) view.paint(picture, top, frame);
      top += frame.height;
    }
    picture.close();
  }
}

function timeOf({ source, ahead }: Pick<Pattern, 'source' | 'ahead'>, now: number): number {
  const seconds = source.still ?? (now - source.since) / 1000;
  const turned = Math.abs(((seconds + TURN) % (2 * TURN)) - TURN);
  return turned * source.params.speed + ahead;
}

const all = new WeakMap<Window, ShaderPictures>();

export function shaderPicturesOf(window: Window): ShaderPictures {
  const pictures = all.get(window) ?? new ShaderPictures(framesOf(window));
  all.set(window, pictures);
  return pictures;
}
