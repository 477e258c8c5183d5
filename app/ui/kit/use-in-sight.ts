import { type RefObject, useEffect, useRef } from 'react';

/** A `ref` for what has just opened, perhaps below the edge. */
export const bringIntoSight = (element: Element | null): void => void element?.scrollIntoView({ block: 'nearest' });

/** What was pressed stays where it is, or the second press of a double click would meet its neighbour. */
const isPressed = (element: Element | null): boolean =>
  element !== null && (element.closest('li, button') ?? element).matches(':hover');

/** Scrolls to an element when it becomes the one that counts: keys move further than the eye sees. */
export function useInSight<T extends HTMLElement>(counts: boolean): RefObject<T | null> {
  const element = useRef<T>(null);
  useEffect(() => {
    if (counts && !isPressed(element.current)) bringIntoSight(element.current);
  }, [counts]);
  return element;
}
