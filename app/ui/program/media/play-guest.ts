import { sameContent } from '../../../shared/keep.ts';
import { frameMark, hasFrame, showFrame, sizeOf } from '../../video/engine/live-frames.ts';
import { guestShare } from './guest-share/guest-share.ts';
import { quickToDraw } from './quick-frames.ts';

/** A timer: a minimised console gets no frames, and its stream goes on. Twice a guest's rate, so that none is missed. */
const TICK_MS = 16;

/**
 * Shows a guest on a canvas until the returned function is called, and tells whenever that has a picture or loses it.
 * A canvas, since a guest's picture may be one itself, with its grade and its key.
 */
export function playGuest(canvas: HTMLCanvasElement, guestId: string, onReady: (isReady: boolean) => void): () => void {
  const subscription = guestShare.subscribeGuestVideo(guestId);
  let shown: readonly unknown[] | undefined;

  function clear(): void {
    if (!shown) return;
    shown = undefined;
    canvas.getContext('2d')?.reset();
    onReady(false);
  }

  function paint(): void {
    const picture = quickToDraw(subscription.surface());
    if (!picture || !hasFrame(picture)) return void clear();
    const [before, frame] = [shown, [picture, frameMark(picture)]];
    if (sameContent(before, frame)) return;
    shown = frame;
    showFrame(canvas, picture, sizeOf(picture));
    if (!before) onReady(true);
  }

  const stopListening = subscription.onInvalidate(clear);
  const timer = setInterval(paint, TICK_MS);
  paint();
  return () => {
    clearInterval(timer);
    stopListening();
    subscription.release();
    clear();
  };
}
