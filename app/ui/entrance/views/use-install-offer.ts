import { useCallback, useEffect, useState } from 'react';
import { offlineWorkerPath } from '../../../shared/offline-worker.ts';

/** The browser's offer to install the page as an app. */
type InstallOffer = Event & {
  prompt(): Promise<void>;
  readonly userChoice: Promise<{ readonly outcome: 'accepted' | 'dismissed' }>;
};

/** Keeps the browser's offer until the person asks for it. Taking it tells whether it was accepted; it works once. */
export function useInstallOffer(): (() => Promise<boolean>) | undefined {
  const [offer, setOffer] = useState<InstallOffer>();

  useEffect(() => {
    // Some browsers offer it only where a worker is registered. The desktop program has none, and needs none.
    navigator.serviceWorker?.register(offlineWorkerPath).catch(() => {});
    const keep = (event: Event): void => {
      event.preventDefault();
      setOffer(event as InstallOffer);
    };
    window.addEventListener('beforeinstallprompt', keep);
    return () => window.removeEventListener('beforeinstallprompt', keep);
  }, []);

  const take = useCallback(async () => {
    if (!offer) return false;
    setOffer(undefined);
    await offer.prompt();
    return (await offer.userChoice).outcome === 'accepted';
  }, [offer]);
  return offer && take;
}
