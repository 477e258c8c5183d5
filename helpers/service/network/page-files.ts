import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';

/** The paths of all that one page of the built interface loads: what it names, what those name, and so on. */
export async function pageFiles(ui: string, page: string): Promise<ReadonlySet<string>> {
  const built = new Set(await readdir(join(ui, 'assets')).catch(() => []));
  const paths = new Set([`/${page}.html`]);
  for (const path of paths) {
    if (!/\.(html|js|css)$/.test(path)) continue;
    const source = await readFile(join(ui, path), 'utf8').catch(() => '');
    for (const name of source.split(/[^\w.-]+/)) {
      if (built.has(name) && !name.endsWith('.map')) paths.add(`/assets/${name}`);
    }
  }
  return paths;
}
