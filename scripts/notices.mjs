// Names what others made and a build contains, each with its license.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Those that let anybody pass the program on, in a bundle too, as long as they are named. */
const allowed = ['MIT', 'ISC', '0BSD', 'BlueOak-1.0.0', 'BSD-2-Clause', 'BSD-3-Clause', 'Apache-2.0', 'OFL-1.1'];

/** Copied into the build as they are, with all that they need. */
const copied = ['@litertjs/core', '@serialport/bindings-cpp', 'koffi', 'libsql'];

const modules = fileURLToPath(new URL('../node_modules/', import.meta.url));

/** @typedef {{ name: string, version: string, license: string, text: string }} Notice */

/** Kept in the project: its package is fifty times as large. @type {Notice} */
const personModel = {
  name: '@mediapipe/selfie_segmentation',
  version: '0.1.1675465747',
  license: 'Apache-2.0',
  text: readFileSync(new URL('./vision/LICENSE.txt', import.meta.url), 'utf8').trim(),
};

/** @type {Map<string, Notice>} */
const notices = new Map([[personModel.name, personModel]]);

/** Of several that an owner offers, the first that is allowed. @param {{ license?: unknown, licenses?: unknown }} described */
function licenseOf({ license, licenses }) {
  const offered = new Set(JSON.stringify(license ?? licenses ?? '').match(/[\w.-]+/g));
  return allowed.find((one) => offered.has(one));
}

/** @param {string} folder */
function note(folder) {
  const described = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const { name, version, dependencies = {} } = described;
  if (notices.has(name)) return {};
  const license = licenseOf(described);
  if (!license) throw new Error(`${name} names no license under which it may ship`);
  const file = readdirSync(folder).find((one) => /^(licen[cs]e|copying)/i.test(one));
  notices.set(name, { name, version, license, text: file ? readFileSync(join(folder, file), 'utf8').trim() : '' });
  return dependencies;
}

/** The folder of the package that a module belongs to. @param {string} id */
function packageOf(id) {
  const [path = ''] = id.split('?');
  // What begins with a zero byte is the bundler's own.
  if (!path.includes('/node_modules/') || path.startsWith('\0')) return;
  let folder = dirname(path);
  // Some have a `package.json` for each of their parts, without a name.
  while (
    !existsSync(join(folder, 'package.json')) ||
    !JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')).version
  )
    folder = dirname(folder);
  return folder;
}

/** For every bundle, those of workers too. @returns {import('vite').Plugin} */
export const noteBundled = () => ({
  name: 'note-bundled',
  generateBundle(_, bundle) {
    for (const chunk of Object.values(bundle)) {
      if (chunk.type !== 'chunk') continue;
      for (const folder of new Set(chunk.moduleIds.map(packageOf))) if (folder) note(folder);
    }
  },
});

/** Call it when all is built. @param {string} ui */
export async function writeNotices(ui) {
  const waiting = copied.map((name) => join(modules, name));
  for (const folder of waiting) {
    if (!existsSync(folder)) continue;
    for (const name of Object.keys(note(folder))) {
      const own = join(folder, 'node_modules', name);
      waiting.push(existsSync(own) ? own : join(modules, name));
    }
  }

  const sorted = [...notices.values()].sort((one, other) => one.name.localeCompare(other.name));
  const texts = sorted.map(({ name, version, license, text }) => `${name} ${version} (${license})\n\n${text}`);
  await writeFile(join(ui, 'assets', 'licenses.txt'), texts.join(`\n\n${'-'.repeat(72)}\n\n`));

  const lists = allowed.map((one) => {
    const names = sorted.filter(({ license }) => license === one).map(({ name }) => name);
    return names.length > 0 ? `<dt>${one}</dt><dd>${names.join(', ')}</dd>` : '';
  });
  const page = join(ui, 'legal.html');
  await writeFile(
    page,
    (await readFile(page, 'utf8')).replace('<dl data-packages></dl>', `<dl>${lists.join('')}</dl>`),
  );
}
