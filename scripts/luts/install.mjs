// Puts the shipped LUTs into a build. They are made once, and kept beside the packages for later builds.
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { copyFile, link, mkdir, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { keepFolder, keptFolder } from '../kept-folder.mjs';
import { cubeText, shippedLooks } from './looks.mjs';

const here = fileURLToPath(new URL('.', import.meta.url));
const cache = join(here, '../../node_modules/.cache/luts');

/** @param {Buffer | string} content */
const sha256Of = (content) => createHash('sha256').update(content).digest('hex');

/** @param {string} folder */
export async function installLuts(folder) {
  const made = await madeFolder();
  await mkdir(folder, { recursive: true });
  for (const file of await readdir(made)) {
    const [from, to] = [join(made, file), join(folder, file)];
    // A hundred megabytes needn't be copied with every build.
    await link(from, to).catch(() => copyFile(from, to));
  }
}

async function madeFolder() {
  const recipe = Buffer.concat(['looks', 'install'].map((name) => readFileSync(`${here}${name}.mjs`)));
  const folder = join(cache, sha256Of(recipe).slice(0, 16));
  return (await keptFolder(folder)) ?? keepFolder(folder, makeLuts);
}

/** @param {string} folder */
async function makeLuts(folder) {
  console.log('Making the LUTs, this once ...');
  const items = [];
  for (const look of shippedLooks) {
    const bytes = Buffer.from(cubeText(look));
    const sha256 = sha256Of(bytes);
    await writeFile(join(folder, `${sha256}.cube`), bytes);
    const file = { sha256, url: `/shared-luts/${sha256}.cube`, size: bytes.length, cubeSize: look.size };
    for (const [index, name] of look.names.entries()) {
      const id = index === 0 ? sha256 : `${sha256}-${sha256Of(name).slice(0, 8)}`;
      items.push({ id, name, collection: look.collection, ...file });
    }
  }
  await writeFile(join(folder, 'catalog.json'), JSON.stringify({ schema: 1, items }));
}
