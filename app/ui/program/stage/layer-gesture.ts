import type { CompositeLayer } from '../model/layer.ts';
import type { Point } from '../model/layer-drag.ts';
import { applyLayerTransformDelta, type LayerPatch } from '../model/layer-parameters.ts';

/** What one pull of the pointer does to a layer. */
export type LayerGesture = {
  readonly stage: HTMLElement;
  readonly pointerId: number;
  /** The layer as it is stored, and as it was seen when the pull began. */
  readonly base: CompositeLayer;
  readonly shown: CompositeLayer;
  /** The change that the pointer asks for where it stands now. */
  readonly patch: (pointer: Point, shift: boolean) => LayerPatch;
  readonly report: (patch: LayerPatch) => void;
  readonly onEnd: () => void;
};

/**
 * Follows the pointer until it lets go. Escape puts the layer back; losing the pointer or the window leaves it where it
 * was last. Returns what ends it.
 */
export function followPointer(gesture: LayerGesture): () => void {
  const { stage, pointerId, base, shown } = gesture;
  const window = stage.ownerDocument.defaultView ?? globalThis.window;
  const ended = new AbortController();
  const { signal } = ended;

  const end = (): void => {
    if (signal.aborted) return;
    ended.abort();
    if (stage.hasPointerCapture(pointerId)) stage.releasePointerCapture(pointerId);
    gesture.onEnd();
  };
  const follow = (event: PointerEvent): void => {
    if (event.pointerId !== pointerId) return;
    const wanted = gesture.patch({ x: event.clientX, y: event.clientY }, event.shiftKey);
    gesture.report(applyLayerTransformDelta(base, shown, wanted));
  };
  const letGo = (event: PointerEvent): void => {
    follow(event);
    if (event.pointerId === pointerId) end();
  };
  const giveBack = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    // Exactly as it was, also where it had no place of its own: then there is nothing to undo.
    const { x, y, scale, rotate, timer, keyframes } = base;
    gesture.report({ x, y, scale, rotate, timer, keyframes });
    end();
  };

  try {
    stage.setPointerCapture(pointerId);
  } catch {
    // The pointer is gone already, or none that can be held: the window tells its way all the same.
  }
  window.addEventListener('pointermove', follow, { signal });
  window.addEventListener('pointerup', letGo, { signal });
  window.addEventListener('pointercancel', end, { signal });
  window.addEventListener('blur', end, { signal });
  window.addEventListener('keydown', giveBack, { signal, capture: true });
  stage.addEventListener('lostpointercapture', end, { signal });
  return end;
}
