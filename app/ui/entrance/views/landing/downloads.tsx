import { desktopDownloads } from '../../../../shared/desktop-downloads.ts';
import { ReleaseDownloadStrip } from '../releases/release-download-strip.tsx';
import css from './downloads.module.css';
import parts from './parts.module.css';

export function Downloads() {
  return (
    <section id="downloads" className={css.downloads} aria-labelledby="lp-downloads-heading">
      <div className={css.words}>
        <p className={parts.eyebrow}>CORVELLAN DESKTOP</p>
        <h2 id="lp-downloads-heading">Download. Install. Create.</h2>
        <p>Until an installer is published here, it runs from source (tried on Linux only).</p>
      </div>
      <div className={css.installers}>
        <a href={desktopDownloads.windows.url} download className={parts.action} data-main>
          <span>
            Download for Windows <small>Windows 10 / 11 · 64-bit installer</small>
          </span>
        </a>
        <a href={desktopDownloads.mac.url} download className={parts.action}>
          <span>
            Download for Mac <small>Intel Mac · Unsigned preview DMG</small>
          </span>
        </a>
        <p className={parts.fine}>Updating? Save your work and quit Corvellan before installing.</p>
      </div>
      <div className={css.strip}>
        <ReleaseDownloadStrip compact />
      </div>
    </section>
  );
}

export function ManualBanner() {
  return (
    <section className={css.manual} aria-label="User manual and AI agent guide">
      <div className={css.words}>
        <p className={parts.eyebrow}>NEW · THE COMPLETE OPERATOR GUIDE</p>
        <h2>Find your way. Run the whole service.</h2>
        <p>From the first song on the screen to sound, stream, lights and a local AI agent.</p>
      </div>
      <a href="/manual" className={parts.action}>
        Open user manual &amp; AI guide <span aria-hidden="true">↗</span>
      </a>
    </section>
  );
}
