import {
  normalizeScreenBox,
  type Placed,
  resizeScreenByGesture,
  type ScreenBox,
  type ScreenGesture,
} from './screen-box.ts';

/** Across and down, as fractions of the plan. */
export type Offset = { readonly x: number; readonly y: number };

/** The lines of the plan that a dragged screen rests on. */
export type Guides = { readonly x?: number; readonly y?: number };

const axes = {
  x: { span: 'width', start: 'w', end: 'e' },
  y: { span: 'height', start: 'n', end: 's' },
} as const;

type Axis = keyof typeof axes;

/** The edges and the middle that a gesture takes along. */
function linesOf(box: ScreenBox, axis: Axis, gesture: ScreenGesture = 'move'): readonly number[] {
  const { span, start, end } = axes[axis];
  const [first, last] = [box[axis] - box[span] / 2, box[axis] + box[span] / 2];
  if (gesture === 'move') return [box[axis], first, last];
  return gesture.includes(start) ? [first] : gesture.includes(end) ? [last] : [];
}

/** A drag that comes within `reach` of another screen's edge or middle, or of the room's axis, rests there. */
export function alignGesture(
  screen: Placed,
  gesture: ScreenGesture,
  offset: Offset,
  others: readonly Placed[],
  reach: Offset,
): { readonly box: ScreenBox; readonly guides: Guides } {
  const nearest = (axis: Axis) => {
    const targets = [0.5, ...others.flatMap((other) => linesOf(normalizeScreenBox(other), axis))];
    let best: { readonly line: number; readonly gap: number } | undefined;
    for (const own of linesOf(normalizeScreenBox(screen), axis, gesture)) {
      for (const line of targets) {
        const gap = line - own - offset[axis];
        if (Math.abs(gap) < Math.abs(best?.gap ?? reach[axis]) - 1e-9) best = { line, gap };
      }
    }
    return best;
  };
  const pull = { x: nearest('x'), y: nearest('y') };
  const box = resizeScreenByGesture(screen, gesture, offset.x + (pull.x?.gap ?? 0), offset.y + (pull.y?.gap ?? 0));
  // A wall or the least size may have held it back.
  const reached = (axis: Axis) =>
    linesOf(box, axis, gesture).find((line) => Math.abs(line - (pull[axis]?.line ?? Number.NaN)) < 1e-6);
  return { box, guides: { x: reached('x'), y: reached('y') } };
}
