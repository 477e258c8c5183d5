import { type RefCallback, useCallback, useRef } from 'react';

/** Answers whether it has used the notch. Otherwise the page scrolls. */
type WheelHandler = (notch: WheelEvent) => boolean;

/** React's own wheel listeners are passive, and can't keep the page from scrolling. Returns what ends it. */
function attachWheelHandler(element: HTMLElement | SVGElement, handler: WheelHandler): () => void {
  const listening = new AbortController();
  const target: GlobalEventHandlers = element;
  const hear = (notch: WheelEvent): void => {
    if (notch.ctrlKey || notch.metaKey || notch.deltaY === 0 || !handler(notch)) return;
    notch.preventDefault();
    notch.stopPropagation();
  };
  target.addEventListener('wheel', hear, { passive: false, signal: listening.signal });
  return () => listening.abort();
}

/** A `ref` for the element that takes the wheel. */
export function useWheel(handler: WheelHandler): RefCallback<HTMLElement | SVGElement> {
  const latest = useRef(handler);
  latest.current = handler;
  return useCallback((element) => {
    return element ? attachWheelHandler(element, (notch) => latest.current(notch)) : undefined;
  }, []);
}
