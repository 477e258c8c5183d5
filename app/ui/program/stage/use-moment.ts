import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Cue } from '../../queue/model/cue.ts';
import { framesOf } from '../media/frames.ts';
import { type Showing, showing } from '../scene/picture.ts';
import { picture } from '../scene/placement.ts';

type Pace = {
  /** Between two drawings. */
  readonly restMs?: number;
  /** A drag draws it too, and would have it drawn twice in each frame. */
  readonly isEdited?: boolean;
};

/** The wall clock, anew with each frame while something moves. */
export function useMoment(isMoving: boolean, { restMs = 0, isEdited = false }: Pace): number {
  const [, draw] = useState(0);
  const drawn = useRef(0);
  useEffect(() => {
    if (!isMoving) return;
    let drawnBefore = drawn.current;
    return framesOf(window).listen((now) => {
      const isFresh = (isEdited && drawn.current !== drawnBefore) || Math.abs(now - drawn.current) < restMs;
      if (!isFresh) flushSync(() => draw(now));
      drawnBefore = drawn.current;
    });
  }, [isMoving, restMs, isEdited]);
  drawn.current = Date.now();
  return drawn.current;
}

export function useShownSince(cue: Cue, now: number): number {
  const shown = useRef<Showing>(undefined);
  shown.current = showing(shown.current, cue, now);
  return shown.current.since;
}

/** Shows the picture as large as there is room for it, and tells how large that is and whether anybody sees it. */
export function useRoom(place: RefObject<HTMLElement | null>): { readonly pixels: number; readonly isSeen: boolean } {
  const [pixels, setPixels] = useState(0);
  const [isSeen, setSeen] = useState(true);
  useLayoutEffect(() => {
    const element = place.current;
    const surroundings = element?.parentElement;
    if (!element || !surroundings) return;
    const fill = (): void => {
      const { clientWidth, clientHeight } = surroundings;
      const scale = Math.min(clientWidth / picture.width, clientHeight / picture.height);
      element.style.scale = String(scale);
      setPixels(scale * window.devicePixelRatio);
    };
    fill();
    const size = new ResizeObserver(fill);
    size.observe(surroundings);
    const sight = new IntersectionObserver((entries) => setSeen(entries.at(-1)?.isIntersecting ?? true));
    sight.observe(surroundings);
    return () => {
      size.disconnect();
      sight.disconnect();
    };
  }, [place]);
  return { pixels, isSeen };
}
