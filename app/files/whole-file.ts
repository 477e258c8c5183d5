import { rename, rm, writeFile } from 'node:fs/promises';
import { orUndo } from '../shared/endings.ts';

/** Whole or not at all: on a full disk the file from before stays as it is. For files that one writer alone has. */
export async function writeWholeFile(path: string, text: string): Promise<void> {
  const staged = `${path}.tmp`;
  const write = async (): Promise<void> => {
    await writeFile(staged, text, { flush: true });
    await rename(staged, path);
  };
  await orUndo(write, () => rm(staged, { force: true }).catch(() => {}));
}
