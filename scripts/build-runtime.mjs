// The runtime folder: the helpers under the names that they have on every system, and the inventory that vouches for them.
import { createHash } from 'node:crypto';
import { chmod, cp, readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, join, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { helpersFor, nativePackages } from './build-lists.mjs';
import { noteBundled } from './notices.mjs';

/** How long each part of the bundler took is no news for whoever starts the program. */
export const checks = { bundlerTimings: false };

const root = fileURLToPath(new URL('..', import.meta.url));

/** @param {string} runtime */
export async function buildHelpers(runtime) {
  await Promise.all(
    Object.entries(helpersFor(process.platform)).map(([name, source]) => buildHelper(join(runtime, name), source)),
  );
  await copySerialLibrary(runtime);
}

/** Bundled, the companion looks for this system's in the folder above its script. @param {string} runtime */
async function copySerialLibrary(runtime) {
  const prebuilds = join(root, 'node_modules', '@serialport', 'bindings-cpp', 'prebuilds');
  for (const system of await readdir(prebuilds)) {
    const [platform, processors = ''] = system.split('-');
    if (platform !== process.platform || !processors.split('+').includes(process.arch)) continue;
    await cp(join(prebuilds, system), join(runtime, 'prebuilds', system), { recursive: true });
  }
}

/** @param {string} file @param {string} source */
async function buildHelper(file, source) {
  await build({
    configFile: false,
    logLevel: 'warn',
    root,
    plugins: [noteBundled()],
    build: {
      ssr: root + source,
      outDir: dirname(file),
      emptyOutDir: false,
      target: 'node20',
      rollupOptions: {
        checks,
        output: { format: 'cjs', codeSplitting: false, entryFileNames: basename(file), banner: '#!/usr/bin/env node' },
      },
    },
    ssr: { noExternal: true, external: nativePackages },
  });
  // Only as CommonJS does Node run a file whatever its name ends in.
  await writeFile(join(dirname(file), 'package.json'), '{ "type": "commonjs" }\n');
  await chmod(file, 0o755);
}

/** Call it when the folder is complete. @param {string} runtime */
export async function writeInventory(runtime) {
  /** @type {Record<string, string>} */
  const files = {};
  for (const path of (await readdir(runtime, { recursive: true })).sort()) {
    const file = join(runtime, path);
    if (!(await stat(file)).isFile()) continue;
    files[path.replaceAll(sep, '/')] = createHash('sha256')
      .update(await readFile(file))
      .digest('hex');
  }
  await writeFile(join(runtime, 'DESKTOP-INTEGRITY.json'), JSON.stringify({ version: 1, files }, null, 2));
}
