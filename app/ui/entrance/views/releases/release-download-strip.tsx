import { useState } from 'react';
import type { DesktopPlatform } from '../../../../shared/desktop-downloads.ts';
import type { Word } from '../../../kit/index.ts';
import type { Release } from '../../model/releases.ts';
import { ReleaseCard } from './release-card.tsx';
import css from './releases.module.css';
import { platforms, useReleases } from './use-releases.ts';

function windowsStatus(release: Release): string {
  if (release === 'loading') return 'Loading Windows version…';
  return release === 'failed' ? 'Windows details temporarily unavailable' : `Windows ${release.version}`;
}

export function ReleaseDownloadStrip({ compact = false }: { readonly compact?: boolean }) {
  const releases = useReleases();
  // One for both cards: the clipboard holds one checksum.
  const [copied, setCopied] = useState<Word & { readonly platform: DesktopPlatform }>();

  if (compact) {
    return (
      <p className={css.strip}>
        <span>
          Provided by <strong>Orvalend</strong>
        </span>
        <span>{windowsStatus(releases.windows)}</span>
        <a href="/download-help">Versions, checksums &amp; download help ↗</a>
        <span>Unsigned preview releases may trigger browser reputation warnings.</span>
      </p>
    );
  }

  async function copy(platform: DesktopPlatform, checksum: string): Promise<void> {
    try {
      // A page at a plain http address has no clipboard.
      await navigator.clipboard.writeText(checksum);
      setCopied({ platform, text: 'Checksum copied.', tone: 'news' });
    } catch {
      setCopied({ platform, text: 'Copy unavailable; select the checksum text above.', tone: 'failure' });
    }
  }

  return (
    <div className={css.cards}>
      {platforms.map((platform) => (
        <ReleaseCard
          key={platform}
          platform={platform}
          release={releases[platform]}
          copied={copied?.platform === platform ? copied : undefined}
          onCopy={(checksum) => void copy(platform, checksum)}
        />
      ))}
    </div>
  );
}
