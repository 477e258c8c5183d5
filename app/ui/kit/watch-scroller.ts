/** Runs `measure` now, and whenever the scroller is scrolled or has another size. Ends with the returned function. */
export function watchScroller(scroller: Element, measure: () => void): () => void {
  // An observer works with the frames of the window that made it.
  const { ResizeObserver } = scroller.ownerDocument.defaultView ?? window;
  const sizes = new ResizeObserver(measure);
  sizes.observe(scroller);
  scroller.addEventListener('scroll', measure);
  return () => {
    sizes.disconnect();
    scroller.removeEventListener('scroll', measure);
  };
}
