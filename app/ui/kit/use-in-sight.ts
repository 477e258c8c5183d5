import { type RefObject, useEffect, useRef } from 'react';

/** Scrolls to an element when it becomes the one that counts: keys move further than the eye sees. */
export function useInSight<T extends HTMLElement>(counts: boolean): RefObject<T | null> {
  const element = useRef<T>(null);
  useEffect(() => {
    if (counts) element.current?.scrollIntoView({ block: 'nearest' });
  }, [counts]);
  return element;
}
