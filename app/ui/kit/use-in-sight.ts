import { type RefObject, useEffect, useRef } from 'react';

/** A `ref` for what has just opened, perhaps below the edge. */
export const bringIntoSight = (element: Element | null): void => void element?.scrollIntoView({ block: 'nearest' });

/** The longest pause of a double click. */
const DOUBLE_MS = 500;

let pressedAt = Number.NEGATIVE_INFINITY;
for (const type of ['pointerdown', 'pointerup']) {
  globalThis.addEventListener?.(type, () => (pressedAt = performance.now()), true);
}

/**
 * What was pressed stays where it is, or the second press of a double click would meet its neighbour. A mouse that only
 * rests there holds nothing back.
 */
const isPressed = (element: Element | null): boolean =>
  element !== null &&
  performance.now() - pressedAt < DOUBLE_MS &&
  (element.closest('li, button') ?? element).matches(':hover');

/** Scrolls to an element when it becomes the one that counts: keys move further than the eye sees. */
export function useInSight<T extends HTMLElement>(counts: boolean): RefObject<T | null> {
  const element = useRef<T>(null);
  useEffect(() => {
    if (counts && !isPressed(element.current)) bringIntoSight(element.current);
  }, [counts]);
  return element;
}
