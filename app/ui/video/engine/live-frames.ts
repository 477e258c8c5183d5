import type { Size } from '../../program/model/layer-media.ts';

/** Something that shows its newest frame by itself. */
export type LivePicture = HTMLVideoElement | HTMLCanvasElement;

export function sizeOf(picture: LivePicture): Size {
  const { width, height } = picture;
  return picture instanceof HTMLVideoElement
    ? { width: picture.videoWidth, height: picture.videoHeight }
    : { width, height };
}

export function hasFrame(picture: LivePicture): boolean {
  return (
    sizeOf(picture).width > 0 &&
    (picture instanceof HTMLCanvasElement || picture.readyState >= picture.HAVE_CURRENT_DATA)
  );
}

const paintings = new WeakMap<HTMLCanvasElement, number>();

/** Whoever paints a live canvas says so: one that never does is treated again and again, though it may stand still. */
export function notePainted(canvas: HTMLCanvasElement): void {
  paintings.set(canvas, (paintings.get(canvas) ?? 0) + 1);
}

/** Videos on a page, by the address or the stream of which a frame was shown. */
const shownOf = new WeakMap<HTMLVideoElement, unknown>();
const watched = new WeakSet<HTMLVideoElement>();

/** A still picture has no second frame. */
const STILL_MS = 300;

/**
 * It has data a while before its first frame is on the page: shown by then, it would be black. The browser tells of that
 * frame too early as well: it is there once the second one comes.
 */
function hasShown(video: HTMLVideoElement): boolean {
  const source = video.srcObject ?? video.currentSrc;
  if (shownOf.get(video) === source) return true;
  if (!watched.has(video)) {
    watched.add(video);
    video.requestVideoFrameCallback(() => {
      const shown = video.srcObject ?? video.currentSrc;
      const tell = (): void => {
        clearTimeout(still);
        watched.delete(video);
        shownOf.set(video, shown);
      };
      const still = setTimeout(tell, STILL_MS);
      video.requestVideoFrameCallback(tell);
    });
  }
  return false;
}

/** Whether there is anything to see: a canvas that nobody has painted yet has a size too. */
export function hasPicture(picture: LivePicture): boolean {
  if (picture instanceof HTMLCanvasElement) return paintings.has(picture);
  const isThere = picture.isConnected && !picture.paused ? hasShown(picture) : canBeDrawn(picture);
  return isThere && hasFrame(picture);
}

function canBeDrawn(video: HTMLVideoElement): boolean {
  try {
    new VideoFrame(video).close();
    return true;
  } catch (problem) {
    // Another site lets nobody read its frames.
    return problem instanceof DOMException && problem.name === 'SecurityError';
  }
}

/** The same as long as the picture shows the same frame. */
export function frameMark(picture: LivePicture): number {
  if (picture instanceof HTMLCanvasElement) return paintings.get(picture) ?? performance.now();
  try {
    // Not `currentTime`: that runs on between two frames, and jumps before a seek has found its frame.
    const frame = new VideoFrame(picture);
    const { timestamp } = frame;
    frame.close();
    return timestamp;
  } catch {
    // It has no frame yet, or comes from another site.
    return -1 - picture.currentTime;
  }
}

/** In place of all that the canvas showed, and at the frame's size. */
export function showFrame(canvas: HTMLCanvasElement, frame: CanvasImageSource, { width, height }: Size): void {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  const context = canvas.getContext('2d');
  context?.clearRect(0, 0, width, height);
  context?.drawImage(frame, 0, 0, width, height);
  notePainted(canvas);
}
