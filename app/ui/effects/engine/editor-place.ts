import type { Vst3EditorGeometry } from '../../../shared/vst3-request.ts';

const POPPED_OUT = 'corvellan-audio-fx-';

export type EditorPlace = Vst3EditorGeometry & { readonly windowKey?: string };

const overlap = (one: DOMRect, other: DOMRect): DOMRect => {
  const [left, top] = [Math.max(one.left, other.left), Math.max(one.top, other.top)];
  const [right, bottom] = [Math.min(one.right, other.right), Math.min(one.bottom, other.bottom)];
  return new DOMRect(left, top, Math.max(0, right - left), Math.max(0, bottom - top));
};

const isEmpty = ({ width, height }: DOMRect): boolean => width < 1 || height < 1;

/**
 * Where a plug-in's editor belongs, and how much of it is seen. It is a window of its own, above all that the page draws:
 * so it has no place while a dialog stands, or while a menu or another tool lies over it.
 */
export function editorPlace(placeholder: HTMLElement): EditorPlace | undefined {
  const page = placeholder.ownerDocument;
  const view = page.defaultView;
  if (!view || page.hidden || placeholder.getClientRects().length === 0) return;
  if (page.querySelector('dialog:modal, [aria-modal="true"]')) return;

  const box = placeholder.getBoundingClientRect();
  let seen = overlap(box, new DOMRect(0, 0, view.innerWidth, view.innerHeight));
  for (let around = placeholder.parentElement; around; around = around.parentElement) {
    const { overflow, position } = view.getComputedStyle(around);
    const { left, top } = around.getBoundingClientRect();
    // Without its scroll bars, which must stay within reach.
    const inside = new DOMRect(
      left + around.clientLeft,
      top + around.clientTop,
      around.clientWidth,
      around.clientHeight,
    );
    if (/auto|scroll|hidden|clip/.test(overflow)) seen = overlap(seen, inside);
    if (position === 'fixed') break;
  }
  if (isEmpty(seen) || isCovered(placeholder, seen)) return;
  return {
    x: box.x,
    y: box.y,
    viewportWidth: view.innerWidth,
    viewportHeight: view.innerHeight,
    clipLeft: seen.left - box.x,
    clipTop: seen.top - box.y,
    clipRight: seen.right - box.x,
    clipBottom: seen.bottom - box.y,
    windowKey: view.name.startsWith(POPPED_OUT) ? view.name : undefined,
  };
}

function isCovered(placeholder: HTMLElement, seen: DOMRect): boolean {
  const page = placeholder.ownerDocument;
  return [...page.querySelectorAll('[role="menu"], [data-midi-scope^="audio-tool:"]')].some((other) => {
    const shared = overlap(seen, other.getBoundingClientRect());
    const onTop = !isEmpty(shared) && page.elementFromPoint(shared.x + shared.width / 2, shared.y + shared.height / 2);
    return onTop && !other.contains(placeholder) && other.contains(onTop);
  });
}
