import { expect, test } from 'vitest';
import { adviceOn, hasLocked, needsOf } from './setup.mjs';

const locked = {
  packages: {
    '': {},
    'node_modules/hono': { version: '4.0.1' },
    'node_modules/mac': { version: '1.0.0', optional: true },
  },
};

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
