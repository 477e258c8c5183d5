import { type DesktopPlatform, desktopDownloads } from '../../../../shared/desktop-downloads.ts';
import type { DownloadFeedRecord } from '../../../../shared/download-feed.ts';
import { Button, Disclosure, Row, StatusLine, type Word } from '../../../kit/index.ts';
import { type Release, releaseNotes, signingStatus } from '../../model/releases.ts';
import css from './releases.module.css';

type ReleaseCardProps = {
  readonly platform: DesktopPlatform;
  readonly release: Release;
  /** How copying its checksum went, if that was the last one. */
  readonly copied: Word | undefined;
  readonly onCopy: (checksum: string) => void;
};

const withoutRecord = {
  loading: 'Loading the current published release…',
  failed: 'Release details could not be loaded. Please refresh before verifying a download.',
};

const howToVerify = {
  windows:
    'In PowerShell, run Get-FileHash -Algorithm SHA256 followed by the quoted path to your downloaded installer.',
  mac: 'In Terminal, run shasum -a 256 followed by the quoted path to your downloaded DMG.',
};

const day = new Intl.DateTimeFormat('en-US', { dateStyle: 'medium', timeZone: 'America/New_York' });

export function ReleaseCard({ release, ...card }: ReleaseCardProps) {
  const { platform } = card;
  const { name, detail } = desktopDownloads[platform];
  return (
    <section id={`${platform}-release`} className={css.card}>
      <header>
        <span aria-hidden="true">{platform === 'windows' ? '▦' : '◉'}</span>
        <h2>{name}</h2>
        <p>{detail}</p>
      </header>
      <p className={css.quiet}>{signingStatus(platform, release)} · Provided by Orvalend</p>
      {typeof release === 'string' ? (
        <StatusLine tone={release === 'failed' ? 'failure' : 'news'}>{withoutRecord[release]}</StatusLine>
      ) : (
        <Published {...card} record={release} />
      )}
    </section>
  );
}

type PublishedProps = Omit<ReleaseCardProps, 'release'> & { readonly record: DownloadFeedRecord };

function Published({ platform, record, copied, onCopy }: PublishedProps) {
  const { name, url } = desktopDownloads[platform];
  const notes = platform === 'windows' ? releaseNotes[record.version] : undefined;
  return (
    <>
      <dl>
        <dt>Version</dt>
        <dd>{record.version}</dd>
        <dt>Published</dt>
        <dd>{day.format(new Date(record.publishedAt))}</dd>
        <dt>File size</dt>
        <dd>{(record.size / 2 ** 20).toFixed(1)} MiB</dd>
      </dl>
      <a className={css.download} href={url} download>
        Download for {name} ↓
      </a>
      <div>
        <Disclosure title="SHA-256 checksum & verification">
          <p>
            This fingerprint identifies the published file. A matching checksum verifies the bytes, not that a file is
            malware-free or Microsoft-approved.
          </p>
          <code className={css.checksum}>{record.sha256}</code>
          <Row gap={16} wrap>
            <Button onClick={() => onCopy(record.sha256)}>Copy checksum</Button>
            <a href={`${url}.sha256`} download>
              Checksum file
            </a>
            <StatusLine tone={copied?.tone}>{copied?.text}</StatusLine>
          </Row>
          <p className={css.verify}>
            {howToVerify[platform]} Compare every character with the value above. Do not run a file whose hash differs.
          </p>
        </Disclosure>
        <Disclosure title="Release notes">
          {notes ? (
            <ul className={css.notes}>
              {notes.map((note) => (
                <li key={note}>{note}</li>
              ))}
            </ul>
          ) : (
            <p>
              Detailed notes for {record.version} have not been posted here. See the <a href="/manual">user manual</a>{' '}
              for the current feature guide.
            </p>
          )}
        </Disclosure>
      </div>
    </>
  );
}
