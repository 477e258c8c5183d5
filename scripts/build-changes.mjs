// Builds the program unless it was built from the sources as they are.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { findProgram } from './find-chromium.mjs';
import { enterFolder } from './folder-use.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const stamp = `${root}build/sources`;

export async function buildChanges() {
  const { isFirst, letOthersIn } = await enterFolder();
  if (describeSources() !== readStamp()) {
    if (isFirst) build();
    else console.log('The program runs from this folder already. What has changed since comes once it was closed.');
  }
  letOthersIn();
}

function build() {
  console.log('Building the program. This takes a minute or two ...');
  const { status } = spawnSync(process.execPath, ['scripts/build.mjs'], { cwd: root, stdio: 'inherit' });
  if (status !== 0) process.exit(1);
}

/** Call it before a build. Afterwards the given function notes what was built. */
export function noteSources() {
  const sources = describeSources();
  return () => writeFileSync(stamp, sources);
}

function readStamp() {
  try {
    return readFileSync(stamp, 'utf8');
  } catch {
    return;
  }
}

/** Changes with every name, size and time. */
function describeSources() {
  // What was built without ffmpeg lacks its backgrounds.
  const hash = createHash('sha256').update(findProgram('ffmpeg') ? 'with ffmpeg' : '');
  const folders = ['app', 'helpers', 'scripts', 'fixture-library']
    .filter((folder) => existsSync(root + folder))
    .flatMap((folder) =>
      readdirSync(root + folder, { recursive: true, encoding: 'utf8' }).map((path) => join(folder, path)),
    );
  for (const path of [...folders.sort(), 'package-lock.json']) {
    const { size, mtimeMs } = statSync(root + path);
    hash.update(`${path} ${size} ${mtimeMs}\n`);
  }
  return hash.digest('hex');
}
