import { useEffect, useState } from 'react';
import { type DesktopPlatform, desktopDownloads, releaseFeedPath } from '../../../../shared/desktop-downloads.ts';
import { isReleaseOf } from '../../../../shared/download-feed.ts';
import { fieldsOf, requestService } from '../../../shell/engine/ask-service.ts';
import type { Release } from '../../model/releases.ts';

export const platforms: readonly DesktopPlatform[] = ['windows', 'mac'];

async function askForRelease(platform: DesktopPlatform, signal: AbortSignal): Promise<Release> {
  const installer = desktopDownloads[platform];
  const response = await requestService(fetch, releaseFeedPath(installer), { signal });
  const record = await fieldsOf(response);
  return response?.ok && isReleaseOf(installer, record) ? record : 'failed';
}

/** What the service has published, asked for once. */
export function useReleases(): Readonly<Record<DesktopPlatform, Release>> {
  const [releases, setReleases] = useState<Record<DesktopPlatform, Release>>({ windows: 'loading', mac: 'loading' });
  useEffect(() => {
    const asking = new AbortController();
    for (const platform of platforms) {
      void askForRelease(platform, asking.signal).then((release) => {
        if (!asking.signal.aborted) setReleases((others) => ({ ...others, [platform]: release }));
      });
    }
    return () => asking.abort();
  }, []);
  return releases;
}
