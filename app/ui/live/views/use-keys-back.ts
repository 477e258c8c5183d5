import { type RefObject, useEffect, useRef } from 'react';

const SET_AT_A_STROKE = 'select, input:is([type="range"], [type="checkbox"], [type="color"])';

/**
 * A slider, a switch or a choice that was set with the mouse gives the keys back to the service. Otherwise the next
 * Enter would take nothing, and the next arrow would choose another background in front of the audience.
 */
export function useKeysBack<T extends HTMLElement>(): RefObject<T | null> {
  const region = useRef<T>(null);
  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    let byPointer = false;
    const note = ({ type }: Event) => {
      byPointer = type === 'pointerdown';
    };
    const giveBack = ({ target }: Event) => {
      if (byPointer && target instanceof HTMLElement && target.matches(SET_AT_A_STROKE)) target.blur();
    };
    region.current?.addEventListener('pointerdown', note, options);
    region.current?.addEventListener('keydown', note, options);
    region.current?.addEventListener('change', giveBack, options);
    return () => listening.abort();
  }, []);
  return region;
}
