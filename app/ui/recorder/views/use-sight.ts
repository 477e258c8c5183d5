import { type RefObject, useContext, useLayoutEffect, useState } from 'react';
import { keep } from '../../../shared/keep.ts';
import { HoldingPage } from '../../kit/own-document.ts';
import { watchScroller } from '../../kit/watch-scroller.ts';
import type { TimeRange } from '../../song/model/time.ts';

/** Pixels of a scroller's content, across and down. */
export type Sight = { readonly across: TimeRange; readonly down: TimeRange };

/** With a step to spare at each end, and in whole steps: most scrolling draws nothing anew. */
const around = (from: number, length: number, step: number): TimeRange => ({
  start: Math.max(0, Math.floor(from / step) - 1) * step,
  end: (Math.ceil((from + length) / step) + 1) * step,
});

const nothing = { start: 0, end: 0 };

/** What has to be drawn of a content that is far larger than its scroller, and how wide that is. */
export function useSight(scroller: RefObject<HTMLElement | null>): Sight & { readonly width: number } {
  const [sight, setSight] = useState({ across: nothing, down: nothing, width: 0 });
  const page = useContext(HoldingPage);
  // biome-ignore lint/correctness/useExhaustiveDependencies: in another window it is watched anew
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const measure = () => {
      const across = around(element.scrollLeft, element.clientWidth, 512);
      const down = around(element.scrollTop, element.clientHeight, 200);
      setSight((before) => keep(before, { across, down, width: element.clientWidth }));
    };
    return watchScroller(element, measure);
  }, [scroller, page]);
  return sight;
}
