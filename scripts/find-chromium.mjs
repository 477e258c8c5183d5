// Where programs stand on this computer: Chromium, or a browser of its family, and others.
import { accessSync, closeSync, constants, openSync, readSync } from 'node:fs';
import { posix, win32 } from 'node:path';

/** What the rules need to know of the system: `process` tells it. @typedef {Pick<NodeJS.Process, 'platform' | 'env'>} System */

const onPath = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge'];
const windowsInstalls = [
  'Chromium\\Application\\chrome.exe',
  'Google\\Chrome\\Application\\chrome.exe',
  'Microsoft\\Edge\\Application\\msedge.exe',
];
const macApps = ['Chromium', 'Google Chrome', 'Microsoft Edge'];

/** Whether windows can open. */
export const hasScreen = process.platform !== 'linux' || !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);

/** The path in `CORVELLAN_CHROMIUM`, else the first browser that is installed, else nothing. */
export function findChromium() {
  if (process.env.CORVELLAN_CHROMIUM) return process.env.CORVELLAN_CHROMIUM;
  const installed = browserPlaces(process).filter(isProgram);
  return installed.find((path) => !isSnap(path)) ?? installed[0];
}

/**
 * Whether a program is a snap, or Ubuntu's script that starts one. Snaps see little of the computer, and no hidden
 * folder of the person's.
 * @param {string} path
 */
export function isSnap(path) {
  if (path.startsWith('/snap/')) return true;
  const start = Buffer.alloc(4096);
  try {
    const file = openSync(path, 'r');
    readSync(file, start);
    closeSync(file);
  } catch {
    return false;
  }
  return start.toString('latin1', 0, 2) === '#!' && start.includes('/snap/bin/');
}

/** The first of the named programs that is on PATH. @param {string[]} names */
export function findProgram(...names) {
  return programPlaces(names, process).find(isProgram);
}

/** Where browsers would lie, the preferred ones first. Only Linux puts them on PATH. @param {System} system */
export function browserPlaces(system) {
  const { platform, env } = system;
  const places = programPlaces(onPath, system);
  if (platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA];
    return [...places, ...inEach(folders, windowsInstalls, win32.join)];
  }
  if (platform === 'darwin') {
    const programs = macApps.map((name) => `${name}.app/Contents/MacOS/${name}`);
    return [...places, ...inEach(['/Applications', `${env.HOME}/Applications`], programs, posix.join)];
  }
  return places;
}

/** Where the named programs would lie on PATH. @param {string[]} names @param {System} system */
export function programPlaces(names, { platform, env }) {
  const isWindows = platform === 'win32';
  const { delimiter, join } = isWindows ? win32 : posix;
  // The programs that Windows starts without a shell.
  const files = isWindows ? names.flatMap((name) => [`${name}.exe`, `${name}.com`]) : names;
  return inEach((env.PATH ?? '').split(delimiter), files, join);
}

/**
 * @param {(string | undefined)[]} folders
 * @param {string[]} files
 * @param {(folder: string, file: string) => string} join
 */
const inEach = (folders, files, join) =>
  files.flatMap((file) => folders.flatMap((folder) => (folder ? join(folder, file) : [])));

/** @param {string} path */
function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
