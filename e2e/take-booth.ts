import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Desktop } from './desktop.ts';

export const PROJECT = 'Sunday.corvellan-project';

/** Opens the recorder, and lets it record into the desktop's own folder. */
export async function openRecorder(desktop: Desktop): Promise<void> {
  const { console } = desktop;
  // The dialog for a folder begins where the last file went.
  await desktop.pressKeys('ctrl+s');
  await console.fill('File name', join(desktop.folder, PROJECT));
  await console.key('Enter');
  await console.reads('Project saved to your chosen file');
  await showTakes(desktop);
  await console.press('Choose recording folder');
  await console.reads('data');
  await console.press('Use this folder');
}

export async function showTakes({ console }: Desktop): Promise<void> {
  await console.open('Audio');
  await console.press('Recorder');
  await console.reads('Multitrack Recorder');
  if ((await console.words()).includes('Song arrangement')) await console.press('Multitrack takes');
}

export function lastTakeFolder({ folder }: Desktop): string {
  const takes = readdirSync(folder).filter((name) => name.startsWith('Corvellan multitrack-'));
  return join(folder, takes.sort().at(-1) ?? 'none');
}
