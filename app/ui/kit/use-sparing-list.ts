import { type RefObject, useEffect, useRef } from 'react';

/** Around what is seen: a turn of the wheel finds its rows painted. */
const MARGIN = '200px';

/**
 * For a long list beside a moving picture. The browser paints thousands of pixels beyond what a scroller shows, and sorts
 * all of it anew with each frame in which anything moves. Rows that are far from sight are clipped to nothing; the Tab
 * key and screen readers still find them.
 */
export function useSparingList<List extends HTMLElement>(): RefObject<List | null> {
  const list = useRef<List>(null);
  useEffect(() => (list.current ? spareFarRows(list.current) : undefined), []);
  return list;
}

function spareFarRows(list: HTMLElement): () => void {
  const spare = (row: Node, isFar: boolean): void => {
    if (row instanceof HTMLElement) row.style.clipPath = isFar ? 'inset(50%)' : '';
  };
  const sight = new IntersectionObserver(
    (entries) => {
      // The rows of a hidden list are nowhere, and have to be there at once when it is shown again.
      for (const { target, isIntersecting, boundingClientRect } of entries) {
        spare(target, !isIntersecting && boundingClientRect.height > 0);
      }
    },
    { rootMargin: MARGIN, scrollMargin: MARGIN },
  );
  const watchRows = (): void => {
    sight.disconnect();
    for (const row of list.children) sight.observe(row);
  };
  const rows = new MutationObserver(watchRows);
  rows.observe(list, { childList: true });
  watchRows();
  return () => {
    rows.disconnect();
    sight.disconnect();
    for (const row of list.children) spare(row, false);
  };
}
