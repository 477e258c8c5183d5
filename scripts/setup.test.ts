/*
 * Checks what the setup decides: whether the locked packages are installed, what a platform needs,
 * and how missing packages are named. These functions get their facts as arguments, so made-up
 * locks and archive listings stand in for a real system. Nothing is installed here.
 */
import { expect, test } from 'vitest';
import { adviceOn, hasLocked, needsOf, offered } from './setup.mjs';

/**
 * The empty path is the project itself, which `hasLocked` skips.
 */
const locked = {
  packages: {
    '': {},
    'node_modules/hono': { version: '4.0.1' },
    'node_modules/mac': { version: '1.0.0', optional: true },
  },
};

// An optional package may be absent, but one that is present must match its locked version. With
// nothing installed, `hono` alone makes the answer false.
test.each([
  ['as locked, without another system’s package', { 'node_modules/hono': { version: '4.0.1' } }, true],
  ['an older version', { 'node_modules/hono': { version: '4.0.0' } }, false],
  [
    'an older optional one',
    { 'node_modules/hono': { version: '4.0.1' }, 'node_modules/mac': { version: '0.9.0' } },
    false,
  ],
  ['nothing', undefined, false],
])('packages are installed: %s', (_, packages, complete) => {
  expect(hasLocked(locked, { packages })).toBe(complete);
});

// No archive is passed, so Debian's names come back unfiltered. Elsewhere the program's name is
// used, and `engKJV` loses its first three letters.
test.each([
  ['Debian', 'linux', true, 'Please run: sudo apt-get install chromium x11-xserver-utils sword-text-kjv'],
  ['another Linux', 'linux', false, 'Please install chromium, xrandr, and the SWORD Bible KJV.'],
] as const)('%s is told what it lacks by its own names', (_, platform, isDebian, sentence) => {
  expect(adviceOn(['chromium', 'x11-xserver-utils', 'sword-text-kjv'], { platform, isDebian })).toBe(sentence);
});

test.each(['win32', 'darwin'] as const)('on %s a start needs a browser and ffmpeg, and tests don’t run', (platform) => {
  const missing = Object.keys(needsOf('start', platform) ?? {});
  const sentence = 'Please install a browser (Chrome, Chromium or Edge) and ffmpeg.';
  expect(adviceOn(missing, { platform, isDebian: false })).toBe(sentence);
  expect(needsOf('test', platform)).toBeUndefined();
});

/**
 * Keeps the line order and indents that the pattern in `offered` matches.
 */
const policy = (names: Record<string, string>) =>
  Object.entries(names)
    .map(([name, version]) => `${name}:\n  Installed: (none)\n  Candidate: ${version}\n`)
    .join('');

// A candidate of `(none)` counts as unknown, so `chromium` becomes `chromium-browser`, which is
// dropped in turn if unknown. No candidates give an empty text, which leaves the names as they
// are.
test.each([
  ['Debian’s archive', { chromium: '156', 'g++': '12' }, ['chromium', 'g++']],
  ['Ubuntu’s', { chromium: '(none)', 'chromium-browser': '1:85', 'g++': '13' }, ['chromium-browser', 'g++']],
  ['one without a browser', { 'g++': '13' }, ['g++']],
  ['an archive that was never asked', {}, ['chromium', 'g++']],
])('%s is asked for what it has', (_, candidates, packages) => {
  expect(offered(['chromium', 'g++'], policy(candidates))).toEqual(packages);
});
