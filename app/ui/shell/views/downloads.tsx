import type { ReactNode } from 'react';
import { downloadVersionTag } from '../../control/model/build.ts';
import css from './install.module.css';

const windowsInstaller = '/downloads/Corvellan-Halvane-Desktop-Windows-x64-Setup.exe';
const macImage = '/downloads/Corvellan-Halvane-Desktop-Mac-x64-LOCAL-UNSIGNED.dmg';
const tabletSetup = '/Corvellan-Halvane-iPad-Setup.html';

/** What can be installed, for the computer or tablet at hand. */
export function DownloadLinks({ children }: { readonly children?: ReactNode }) {
  return (
    <p className={css.links}>
      <Download path={macImage}>Mac Intel DMG (unsigned preview)</Download>
      <Download path={windowsInstaller}>Windows Desktop installer</Download>
      <Download path={tabletSetup}>iPad Setup</Download>
      {children}
    </p>
  );
}

export function WindowsDownload() {
  return <Download path={windowsInstaller}>Windows EXE</Download>;
}

function Download({ path, children }: { readonly path: string; readonly children: ReactNode }) {
  return <a href={`${path}?v=${downloadVersionTag}`}>{children}</a>;
}
