import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { RESTORED_WORKSPACE, storedValues } from '../shared/restored-workspace.ts';

/** What `npm run restore` has laid into the data folder for the console's first start. */
export async function readRestoredWorkspace(folder: string): Promise<Readonly<Record<string, unknown>> | undefined> {
  const text = await readFile(join(folder, RESTORED_WORKSPACE), 'utf8').catch(() => undefined);
  return text === undefined ? undefined : storedValues(JSON.parse(text));
}
