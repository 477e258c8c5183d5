import { useEffect, useState } from 'react';
import { useServices } from '../../shell/views/use-services.ts';
import { checkSharedLutUpdates, LUTS_UPDATED, listAllLuts } from '../engine/shared-luts.ts';
import { notHeld, type SharedLutItem } from '../model/shared-lut.ts';

/** The LUTs that this computer holds, and those that the service has besides. */
export function useSharedLuts() {
  const { fetch } = useServices();
  const [held, setHeld] = useState<readonly SharedLutItem[]>([]);
  const [offered, setOffered] = useState<readonly SharedLutItem[]>([]);
  useEffect(() => {
    const list = (): void => void listAllLuts(fetch).then(setHeld);
    list();
    // Nobody has asked yet, so a service that is away is no news.
    checkSharedLutUpdates(fetch).then(setOffered, () => {});
    window.addEventListener(LUTS_UPDATED, list);
    return () => window.removeEventListener(LUTS_UPDATED, list);
  }, [fetch]);
  return { held, fresh: notHeld(offered, held), setOffered };
}
