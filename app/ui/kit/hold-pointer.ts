/** Pixels. A hand that only clicks moves this far without meaning to. */
const TREMBLE = 3;

export type Press = Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY'>;

type Ending = 'clicked' | 'dropped' | 'given back';

export type Drag = {
  readonly move: (pointer: PointerEvent) => void;
  /** Escape was pressed: everything goes back to where it was. */
  readonly giveBack: () => void;
  /** Losing the pointer or the window counts as Escape. Otherwise the drag ends where it was last. */
  readonly givesBackWhenLost?: boolean;
  /** Comes last, and once. `clicked`: let go where it was pressed. `dropped`: elsewhere, or the pointer was lost. */
  readonly end?: (how: Ending) => void;
};

/**
 * Follows a pressed pointer over the whole window until it lets go. `holder` must stay in its place in the page
 * meanwhile. Returns what ends it.
 */
export function holdPointer(holder: HTMLElement, { pointerId, clientX, clientY }: Press, drag: Drag): () => void {
  const window = holder.ownerDocument.defaultView ?? globalThis.window;
  const ended = new AbortController();
  const { signal } = ended;
  let hasMoved = false;

  const end = (how: Ending): void => {
    if (signal.aborted) return;
    ended.abort();
    if (holder.hasPointerCapture(pointerId)) holder.releasePointerCapture(pointerId);
    drag.end?.(how);
  };
  const stop = (): void => end(hasMoved ? 'dropped' : 'clicked');
  const follow = (event: PointerEvent): void => {
    if (event.pointerId !== pointerId) return;
    hasMoved ||= Math.hypot(event.clientX - clientX, event.clientY - clientY) >= TREMBLE;
    if (hasMoved) drag.move(event);
  };
  const letGo = (event: PointerEvent): void => {
    follow(event);
    if (event.pointerId === pointerId) stop();
  };
  const giveBack = (): void => {
    drag.giveBack();
    end('given back');
  };
  const onEscape = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    giveBack();
  };
  const lost = drag.givesBackWhenLost ? giveBack : stop;

  try {
    holder.setPointerCapture(pointerId);
  } catch {
    // The pointer is gone already, or none that can be held: the window tells its way all the same.
  }
  window.addEventListener('pointermove', follow, { signal });
  window.addEventListener('pointerup', letGo, { signal });
  window.addEventListener('pointercancel', lost, { signal });
  window.addEventListener('blur', lost, { signal });
  window.addEventListener('keydown', onEscape, { signal, capture: true });
  holder.addEventListener('lostpointercapture', lost, { signal });
  return stop;
}
