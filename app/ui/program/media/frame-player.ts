import { sameContent } from '../../../shared/keep.ts';
import { animatedGifs } from '../../video/engine/animated-gifs.ts';
import type { Frame, FrameFeeds } from '../../video/engine/frame-feeds.ts';
import { notePainted, showFrame } from '../../video/engine/live-frames.ts';
import { webLinkFrames } from '../../video/engine/web-link-frames.ts';
import { paintFitted } from '../looks/image.ts';
import { fitRect } from '../model/layer-media.ts';
import type { GifSource, WebSource } from '../scene/scene-layer.ts';

export type FrameSource = WebSource | GifSource;

export const feedsOf = ({ type }: FrameSource): FrameFeeds => (type === 'web' ? webLinkFrames : animatedGifs);

/** Shows a web link or a GIF on a canvas, and tells whenever that has a picture or loses it. */
export class FramePlayer {
  readonly #canvas: HTMLCanvasElement;
  readonly #onReady: (isReady: boolean) => void;
  #source: FrameSource | undefined;
  #frame: Frame | undefined;
  #unsubscribe: (() => void) | undefined;

  constructor(canvas: HTMLCanvasElement, onReady: (isReady: boolean) => void) {
    this.#canvas = canvas;
    this.#onReady = onReady;
  }

  update(source: FrameSource): void {
    const before = this.#source;
    this.#source = source;
    if (before?.type !== source.type || before.url !== source.url) {
      this.#unsubscribe?.();
      this.#unsubscribe = feedsOf(source).subscribe(source.url, (frame) => this.#show(frame));
    } else if (!sameContent(before, source)) {
      this.#show(this.#frame);
    }
  }

  close(): void {
    this.#unsubscribe?.();
    this.#show(undefined);
  }

  #show(frame: Frame | undefined): void {
    const isNews = !frame !== !this.#frame;
    this.#frame = frame;
    if (frame && this.#source?.type === 'gif') paintGif(this.#canvas, frame, this.#source);
    else if (frame) showFrame(this.#canvas, frame, frame);
    if (isNews) this.#onReady(frame !== undefined);
  }
}

/** The whole box, fitted and masked as a still image is, in no more pixels than the GIF has. */
function paintGif(canvas: HTMLCanvasElement, frame: Frame, { look, box }: GifSource): void {
  const place = fitRect(frame, box, look.fit);
  const brush = canvas.getContext('2d');
  if (!place || !brush) return;
  const own = Math.max(frame.width / place.width, frame.height / place.height);
  // A mask's edge should be sharp however coarse the GIF is.
  const scale = look.mask === 'none' ? Math.min(1, own) : 1;
  const [width, height] = [Math.ceil(box.width * scale), Math.ceil(box.height * scale)];
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  brush.reset();
  brush.scale(width / box.width, height / box.height);
  paintFitted(brush, look, box, frame, frame);
  notePainted(canvas);
}
