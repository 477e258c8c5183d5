/*
 * Finds the plug-in modules below the given folders and describes a module's files in a text that
 * can be compared later. Both walks go down a limited number of levels; the search passes over
 * links, while the fingerprint refuses them.
 */
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { refuseUnless } from '../../shared/refusal.ts';

export const MOST_MODULES = 2048;
const DEEPEST_FOLDER = 8;
const DEEPEST_IN_MODULE = 12;

export const isModuleName = (name: string): boolean => /\.vst3$/i.test(name);

/** Links are left out: they may lead anywhere. */
export async function findModules(roots: readonly string[]): Promise<readonly string[]> {
  const found: string[] = [];
  async function lookIn(folder: string, depth: number): Promise<void> {
    // A folder that can't be read counts as empty, so a missing root doesn't end the search.
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      if (entry.isSymbolicLink() || found.length >= MOST_MODULES) continue;
      // A module may be a file or a folder. Its folder isn't searched, so nothing inside is listed
      // separately.
      if (isModuleName(entry.name)) found.push(join(folder, entry.name));
      else if (entry.isDirectory() && depth < DEEPEST_FOLDER) await lookIn(join(folder, entry.name), depth + 1);
    }
  }
  for (const root of roots) await lookIn(root, 0);
  return found;
}

/** Changes when any file of the module does. */
export async function moduleFingerprint(module: string): Promise<string> {
  const files: (readonly [string, number, number])[] = [];
  async function walk(path: string, depth: number): Promise<void> {
    refuseUnless(depth <= DEEPEST_IN_MODULE, 'VST3 bundle nesting too deep');
    // `lstat` describes a link itself, where `stat` would follow it.
    const found = await lstat(join(module, path));
    refuseUnless(!found.isSymbolicLink(), 'VST3 symbolic links are unsupported');
    if (!found.isDirectory()) return void files.push([path, found.size, found.mtimeMs]);
    // Sorted, because the order of `readdir` isn't guaranteed and would change the text.
    for (const name of (await readdir(join(module, path))).sort()) await walk(join(path, name), depth + 1);
  }
  await walk('', 0);
  return JSON.stringify(files);
}
