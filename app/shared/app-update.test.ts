import { expect, test } from 'vitest';
import { newerVersion, parseVersion } from './app-update.ts';

test.each([
  ['1.10.0', '1.9.9'],
  ['1.0.1-alpha', '1.0.0'],
  ['1.0.0', '1.0.0-beta.80'],
  ['1.0.0-beta.10', '1.0.0-beta.9'],
  ['1.0.0-beta', '1.0.0-9'],
  ['1.0.0-beta.1', '1.0.0-beta'],
  ['1.0.0-rc', '1.0.0-beta.2'],
])('%s is newer than %s', (newer, older) => {
  expect([newerVersion(newer, older), newerVersion(older, newer), newerVersion(newer, newer)]).toEqual([
    true,
    false,
    false,
  ]);
});

test.each(['1.0', '01.0.0', '1.0.0+7', '1.0.0-a/../b', `1.0.0-${'a'.repeat(75)}`, 1])('%s is no version', (text) => {
  expect(() => parseVersion(text)).toThrow('Invalid update version');
});
