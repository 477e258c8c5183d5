import { type RefObject, useEffect, useRef } from 'react';

/** A `ref` for what has just opened, perhaps below the edge. */
export const bringIntoSight = (element: Element | null): void => void element?.scrollIntoView({ block: 'nearest' });

/** Scrolls to an element when it becomes the one that counts: keys move further than the eye sees. */
export function useInSight<T extends HTMLElement>(counts: boolean): RefObject<T | null> {
  const element = useRef<T>(null);
  useEffect(() => {
    if (counts) bringIntoSight(element.current);
  }, [counts]);
  return element;
}
