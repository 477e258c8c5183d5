/*
 * Hands made-up systems to the functions that list where programs may lie, and looks for an
 * expected path in what they return. Neither function reads the disk, and the platform is an
 * argument, so Windows and macOS paths are checked on whatever computer runs the tests.
 */
import { expect, test } from 'vitest';
import { browserPlaces, programPlaces } from './find-chromium.mjs';

/**
 * The two semicolons in a row leave an empty entry in PATH, which the last test depends on.
 */
const windows = {
  platform: 'win32',
  env: {
    PATH: 'C:\\Windows;;D:\\Tools\\ffmpeg\\bin',
    ProgramFiles: 'C:\\Program Files',
    'ProgramFiles(x86)': 'C:\\Program Files (x86)',
    LOCALAPPDATA: 'C:\\Users\\Ada\\AppData\\Local',
  },
} as const;
const mac = { platform: 'darwin', env: { PATH: '/usr/bin:/opt/homebrew/bin', HOME: '/Users/ada' } } as const;
const linux = { platform: 'linux', env: { PATH: '/usr/bin' } } as const;

test.each([
  ['Windows', windows, 'D:\\Tools\\ffmpeg\\bin\\ffmpeg.exe'],
  ['macOS', mac, '/opt/homebrew/bin/ffmpeg'],
  ['Linux', linux, '/usr/bin/ffmpeg'],
])('a program on the PATH of %s', (_, system, place) => {
  expect(programPlaces(['ffmpeg'], system)).toContain(place);
});

test.each([
  ['Chrome, for everybody on Windows', windows, 'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe'],
  [
    'Chrome, for one person on Windows',
    windows,
    `${windows.env.LOCALAPPDATA}\\Google\\Chrome\\Application\\chrome.exe`,
  ],
  ['Edge on Windows', windows, 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe'],
  ['Chrome on macOS', mac, '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'],
  ['Chromium, for one person on macOS', mac, '/Users/ada/Applications/Chromium.app/Contents/MacOS/Chromium'],
  ['Chromium on Linux', linux, '/usr/bin/chromium'],
])('%s', (_, system, place) => {
  expect(browserPlaces(system)).toContain(place);
});

test('nothing is looked for in the folder where the program was started', () => {
  // PATH splits into three entries and the empty one is dropped: 2 folders x 2 endings, `.exe` and
  // `.com`, make 4. Were it kept, the bare `ffmpeg.exe` would be a path relative to the current
  // folder.
  expect(programPlaces(['ffmpeg'], windows)).toHaveLength(4);
  // A missing PATH counts as one empty entry, so no place is left.
  expect(programPlaces(['ffmpeg'], { platform: 'linux', env: {} })).toEqual([]);
});
