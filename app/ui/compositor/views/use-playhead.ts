import { type RefObject, useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import { useEngine } from '../../shell/views/use-engine.ts';
import { compositionClock } from '../engine/composition-clock.ts';

/** Seconds, to the nearest step. Whoever asks is drawn with each: ask in the smallest view that shows it. */
export function usePlayhead(step = 0.1): number {
  const { playhead } = useEngine(compositionClock);
  return useSyncExternalStore(playhead.subscribe, () => Math.round(playhead.get() / step) / (1 / step));
}

/** For an element as wide as the timeline, which is carried along with the playhead: moved, never drawn or laid out. */
export function useCarriage(extent: number): RefObject<HTMLDivElement | null> {
  const { playhead } = useEngine(compositionClock);
  const carriage = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const follow = () => carriage.current?.style.setProperty('translate', `${(100 * playhead.get()) / extent}%`);
    follow();
    return playhead.subscribe(follow);
  }, [playhead, extent]);
  return carriage;
}
