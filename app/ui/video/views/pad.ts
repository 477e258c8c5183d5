import type { KeyboardEvent, PointerEvent } from 'react';
import { arrowKeys } from '../../../shared/arrow-keys.ts';
import type { CurvePoint } from '../model/grade-curves.ts';

/** Where the pointer is on a pad: from 0 to 1, to the right and upwards. */
export function pointOn(pad: Element, { clientX, clientY }: { clientX: number; clientY: number }): CurvePoint {
  const { left, top, width, height } = pad.getBoundingClientRect();
  return { x: (clientX - left) / width, y: 1 - (clientY - top) / height };
}

/** For an element that follows a pressed pointer, also beyond its edge. `press` hears the press, where that differs. */
export function dragProps(move: (event: PointerEvent) => void, press = move) {
  return {
    onPointerDown(event: PointerEvent): void {
      if (event.button !== 0) return;
      event.currentTarget.setPointerCapture(event.pointerId);
      press(event);
    },
    onPointerMove(event: PointerEvent): void {
      if (event.currentTarget.hasPointerCapture(event.pointerId)) move(event);
    },
  };
}

/** Where an arrow key takes a point, further with Shift. Nothing for another key. */
export function stepped(event: KeyboardEvent, { x, y }: CurvePoint, step: number, far: number): CurvePoint | undefined {
  // It would scroll the panel away.
  if (event.key === ' ') event.preventDefault();
  const way = arrowKeys[event.key];
  if (!way) return undefined;
  event.preventDefault();
  const length = event.shiftKey ? far : step;
  return { x: x + way.x * length, y: y - way.y * length };
}

/** Inside an editor these keys steer its controls, and must not step the song or delete the layer. */
export function keepEditorKeys(event: KeyboardEvent): void {
  if (event.key in arrowKeys || event.key === ' ' || event.key === 'Delete') event.stopPropagation();
}

/** The place of a mark on a pad. */
export const markAt = ({ x, y }: CurvePoint) => ({ left: `${100 * x}%`, top: `${100 * (1 - y)}%` });
