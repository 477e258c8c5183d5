// Where programs stand on this machine: Chromium, or a browser of its family, and others.
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const browsers = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge'];

/** The path in `CORVELLAN_CHROMIUM`, else the first browser on PATH, else nothing. */
export function findChromium() {
  return process.env.CORVELLAN_CHROMIUM || findProgram(...browsers);
}

/** The first of the named programs that is on PATH. @param {string[]} names */
export function findProgram(...names) {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isProgram);
}

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
