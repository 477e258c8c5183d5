/*
 * Turns a screen's place and a gesture into a box that stays on the plan. Moving shifts the centre
 * and keeps the size; a handle shifts only the edges it names, and the centre and spans are worked
 * out again from the edges.
 */
import { clamp } from '../../../shared/clamp.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { LEAST_HEIGHT, LEAST_WIDTH, type VenueScreen } from './venue.ts';

/** Centre and spans, as fractions of the plan. */
export type ScreenBox = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

/**
 * Width and height may be absent here; `normalizeScreenBox` fills them in.
 */
export type Placed = Pick<VenueScreen, keyof ScreenBox>;

export const resizeHandles = ['n', 'ne', 'e', 'se', 's', 'sw', 'w', 'nw'] as const;
export type ScreenGesture = (typeof resizeHandles)[number] | 'move';

export const USUAL_WIDTH = 0.22;
export const USUAL_HEIGHT = 0.34;

/** A box that reaches beyond the plan is pushed back onto it, so that all its handles can be reached. */
export function normalizeScreenBox({ x, y, width = USUAL_WIDTH, height = USUAL_HEIGHT }: Placed): ScreenBox {
  // A centre can come no nearer to a wall than half the span: at width 0.22, x 0.95 becomes 0.89.
  return { x: clamp(x, width / 2, 1 - width / 2), y: clamp(y, height / 2, 1 - height / 2), width, height };
}

export function resizeScreenByGesture(screen: Placed, gesture: ScreenGesture, dx: number, dy: number): ScreenBox {
  if (!Number.isFinite(dx) || !Number.isFinite(dy)) throw new Refusal('Invalid screen gesture');
  const box = normalizeScreenBox(screen);
  // 'move' has to return here, since it contains an 'e' and would be taken for the right edge
  // below.
  if (gesture === 'move') return normalizeScreenBox({ ...box, x: box.x + dx, y: box.y + dy });
  let [left, right] = [box.x - box.width / 2, box.x + box.width / 2];
  let [top, bottom] = [box.y - box.height / 2, box.y + box.height / 2];
  // The least width is applied before the wall, and the opposite edge stays put. With edges 0.2
  // and 0.4, a dx of -1 gives -0.8, held at 0.
  if (gesture.includes('w')) left = Math.max(0, Math.min(right - LEAST_WIDTH, left + dx));
  if (gesture.includes('e')) right = Math.min(1, Math.max(left + LEAST_WIDTH, right + dx));
  if (gesture.includes('n')) top = Math.max(0, Math.min(bottom - LEAST_HEIGHT, top + dy));
  if (gesture.includes('s')) bottom = Math.min(1, Math.max(top + LEAST_HEIGHT, bottom + dy));
  return { x: (left + right) / 2, y: (top + bottom) / 2, width: right - left, height: bottom - top };
}
