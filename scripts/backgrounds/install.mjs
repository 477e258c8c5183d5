// Puts the motion backgrounds into a build. They are rendered once, and kept beside the packages for later builds.
import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { copyFile, mkdir, readFile, writeFile } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { findProgram } from '../find-chromium.mjs';
import { keepFolder, keptFolder } from '../kept-folder.mjs';
import { seasonsPack, shippedScenes } from './scenes.mjs';

const here = fileURLToPath(new URL('.', import.meta.url));
const cache = join(here, '../../node_modules/.cache/backgrounds');

/** @param {Buffer} bytes */
const sha256 = (bytes) => createHash('sha256').update(bytes).digest('hex');

/** @param {{ shipped: string, offered: string }} folders of the interface, and of the service */
export async function installBackgrounds({ shipped, offered }) {
  const rendered = await renderedFolder();
  const { scenes, ...pack } = seasonsPack;
  for (const folder of [shipped, offered]) await mkdir(folder, { recursive: true });
  const catalog = rendered ? await copyScenes(shippedScenes, rendered, shipped) : [];
  const packs = rendered ? [{ ...pack, items: await copyScenes(scenes, rendered, offered) }] : [];
  await writeFile(join(shipped, 'catalog.json'), JSON.stringify(catalog));
  await writeFile(join(offered, 'packs.json'), JSON.stringify({ schema: 1, packs }));
}

/** Nothing where they can't be made: the program works without them. */
async function renderedFolder() {
  const recipe = Buffer.concat(['strokes', 'scenes', 'render'].map((name) => readFileSync(`${here}${name}.mjs`)));
  const folder = join(cache, sha256(recipe).slice(0, 16));
  const kept = await keptFolder(folder);
  if (kept) return kept;
  if (!findProgram('ffmpeg')) return void console.log('Without ffmpeg there are no motion backgrounds.');
  return keepFolder(folder, renderScenes);
}

/** @param {string} folder */
async function renderScenes(folder) {
  const waiting = [...shippedScenes, ...seasonsPack.scenes];
  const all = waiting.length;
  let done = 0;
  console.log(`Rendering ${all} motion backgrounds, this once. It takes some minutes ...`);
  const work = async () => {
    for (let scene = waiting.shift(); scene; scene = waiting.shift()) {
      await promisify(execFile)(process.execPath, [`${here}render.mjs`, scene.key, folder]);
      done += 1;
      console.log(`  ${done} of ${all}: ${scene.name}`);
    }
  };
  // Each keeps a painter and an encoder busy.
  await Promise.all(Array.from({ length: Math.ceil(availableParallelism() / 2) }, work));
}

/** @param {readonly import('./scenes.mjs').Scene[]} scenes @param {string} from @param {string} to */
function copyScenes(scenes, from, to) {
  const copy = async (/** @type {string} */ file) => {
    await copyFile(join(from, file), join(to, file));
    const bytes = await readFile(join(to, file));
    return { url: `/shared-backgrounds/${file}`, size: bytes.length, sha256: sha256(bytes) };
  };
  return Promise.all(
    scenes.map(async ({ key, name, collection }) => {
      const [video, poster] = await Promise.all([copy(`${key}.mp4`), copy(`${key}.jpg`)]);
      const about = { key, name, collection, contentType: 'video/mp4' };
      return { ...about, ...video, poster: poster.url, posterSize: poster.size, posterSha256: poster.sha256 };
    }),
  );
}
