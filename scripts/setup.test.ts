import { expect, test } from 'vitest';
import { hasLocked } from './setup.mjs';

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
