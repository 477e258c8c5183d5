import { readFile } from 'node:fs/promises';

/** Only Linux tells, and only there does the browser stay with a sound server that has ended. */
export async function isSoundProcess(id: number): Promise<boolean> {
  const command = await readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '');
  return command.includes('--utility-sub-type=audio.mojom.AudioService');
}
