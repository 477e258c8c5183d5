import { type RefObject, useEffect, useRef, useState } from 'react';

/** Whether an element can be seen, or is within `margin` pixels of it. */
export function useIsInView<T extends HTMLElement>(margin = 0): readonly [RefObject<T | null>, boolean] {
  const element = useRef<T>(null);
  const [isInView, setInView] = useState(false);
  useEffect(() => {
    const sight = new IntersectionObserver((entries) => setInView(entries.at(-1)?.isIntersecting ?? false), {
      rootMargin: `${margin}px`,
      scrollMargin: `${margin}px`,
    });
    if (element.current) sight.observe(element.current);
    return () => sight.disconnect();
  }, [margin]);
  return [element, isInView];
}
