// What a build makes once and keeps beside the packages. Builds of several worktrees may share it, at the same time.
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rename, rm, stat, utimes } from 'node:fs/promises';
import { dirname, join } from 'node:path';

/** Another worktree may still build by an older recipe: its folder goes when nobody has used it for so long. */
const UNUSED_MS = 86_400_000;

/** The folder if it stands, and marks it as used. @param {string} folder */
export async function keptFolder(folder) {
  const now = new Date();
  const stands = await utimes(folder, now, now).then(
    () => true,
    () => existsSync(folder),
  );
  return stands ? folder : undefined;
}

/**
 * Whoever is second takes what stands by then.
 * @param {string} folder named by its recipe, beside those of older ones
 * @param {(unfinished: string) => Promise<void>} make
 */
export async function keepFolder(folder, make) {
  const shelf = dirname(folder);
  await mkdir(shelf, { recursive: true });
  const unfinished = await mkdtemp(`${folder}-`);
  try {
    await make(unfinished);
    await rename(unfinished, folder).catch((problem) => {
      if (!existsSync(folder)) throw problem;
    });
  } finally {
    await rm(unfinished, { recursive: true, force: true });
  }
  await removeUnused(shelf);
  return folder;
}

/** @param {string} shelf */
async function removeUnused(shelf) {
  for (const name of await readdir(shelf)) {
    const path = join(shelf, name);
    // Another build may have removed it meanwhile.
    const used = await stat(path).catch(() => undefined);
    if (used && Date.now() - used.mtimeMs > UNUSED_MS) await rm(path, { recursive: true, force: true });
  }
}
