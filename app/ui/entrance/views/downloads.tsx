/*
 * Draws the links to what can be installed. They all go through Download, which adds the build's
 * version tag, so a new tag makes a new address and a browser doesn't answer it with a copy cached
 * under the old one.
 */
import type { ReactNode } from 'react';
import { desktopDownloads } from '../../../shared/desktop-downloads.ts';
import { downloadVersionTag } from '../../control/model/build.ts';
import css from './install.module.css';

const tabletSetup = '/Corvellan-Halvane-iPad-Setup.html';

/** What can be installed, for the computer or tablet at hand. */
export function DownloadLinks({ children }: { readonly children?: ReactNode }) {
  return (
    <p className={css.links}>
      <Download path={desktopDownloads.mac.url}>Mac Intel DMG (unsigned preview)</Download>
      <Download path={desktopDownloads.windows.url}>Windows Desktop installer</Download>
      <Download path={tabletSetup}>iPad Setup</Download>
      {children}
    </p>
  );
}

export function WindowsDownload() {
  return <Download path={desktopDownloads.windows.url}>Windows EXE</Download>;
}

/**
 * The query is simply appended, so a path must not bring one of its own: `/setup.html` with the
 * tag 7 becomes `/setup.html?v=7`.
 */
function Download({ path, children }: { readonly path: string; readonly children: ReactNode }) {
  return <a href={`${path}?v=${downloadVersionTag}`}>{children}</a>;
}
