import { type LivePicture, notePainted } from '../../video/engine/live-frames.ts';

/**
 * Milliseconds. An older copy would be seen to lag. With much less, a page that is late once would draw the video itself,
 * at ten times the cost, and stay late.
 */
const FRESH_MS = 1000;

/** A video's newest frames on a canvas, one frame behind. */
class FrameCopy {
  readonly #canvas = document.createElement('canvas');
  #pixels: ImageData | undefined;
  #copied: { readonly timestamp: number; readonly askedAt: number } | undefined;
  #isCopying = false;

  /** Nothing while it has no copy that is as good as the frame. */
  follow(frame: VideoFrame): HTMLCanvasElement | undefined {
    const now = performance.now();
    const copied = this.#copied;
    if (copied?.timestamp === frame.timestamp) this.#copied = { ...copied, askedAt: now };
    else if (!this.#isCopying) void this.#copy(frame.clone(), now);
    return this.#copied && now - this.#copied.askedAt < FRESH_MS ? this.#canvas : undefined;
  }

  async #copy(frame: VideoFrame, askedAt: number): Promise<void> {
    const { displayWidth: width, displayHeight: height, timestamp } = frame;
    this.#isCopying = true;
    try {
      if (this.#pixels?.width !== width || this.#pixels.height !== height) this.#pixels = new ImageData(width, height);
      await frame.copyTo(this.#pixels.data, { format: 'RGBA' });
      if (this.#canvas.width !== width || this.#canvas.height !== height)
        Object.assign(this.#canvas, { width, height });
      this.#canvas.getContext('2d')?.putImageData(this.#pixels, 0, 0);
      notePainted(this.#canvas);
      this.#copied = { timestamp, askedAt };
      this.#isCopying = false;
    } catch {
      // This browser can't convert: it isn't asked again, and the video itself is drawn.
      this.#copied = undefined;
    } finally {
      frame.close();
    }
  }
}

const copies = new WeakMap<HTMLVideoElement, FrameCopy>();

/** Decoded without a graphics card, and shown as it is stored: neither turned nor stretched. */
const isPlain = (frame: VideoFrame): boolean =>
  frame.format === 'I420' &&
  frame.visibleRect?.width === frame.displayWidth &&
  frame.visibleRect.height === frame.displayHeight &&
  !Reflect.get(frame, 'rotation') &&
  !Reflect.get(frame, 'flip');

/**
 * The picture, in the form that is quickest to draw again and again. Without a graphics card, a canvas takes 30 ms to
 * draw a 1080p video, and 3 ms to be given its pixels.
 */
export function quickToDraw(picture: LivePicture | undefined): LivePicture | undefined {
  if (!(picture instanceof HTMLVideoElement)) return picture;
  let frame: VideoFrame | undefined;
  try {
    frame = new VideoFrame(picture);
    if (!isPlain(frame)) return picture;
    const copy = copies.get(picture) ?? new FrameCopy();
    copies.set(picture, copy);
    return copy.follow(frame) ?? picture;
  } catch {
    // It has no frame yet.
    return picture;
  } finally {
    frame?.close();
  }
}
