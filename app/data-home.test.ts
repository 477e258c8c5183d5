/*
 * Checks the data folder on Linux, macOS and Windows, on two of them also with the variable that
 * overrides the default. Platform, environment and home are passed in, so the result doesn't
 * depend on the machine.
 */
import { expect, test } from 'vitest';
import { dataHome } from './data-home.ts';

test.each([
  ['linux', {}, '/home/ada', '/home/ada/.local/share'],
  ['linux', { XDG_DATA_HOME: '/srv/ada' }, '/home/ada', '/srv/ada'],
  ['darwin', {}, '/Users/ada', '/Users/ada/Library/Application Support'],
  ['win32', { APPDATA: 'D:\\Profiles\\Ada' }, 'C:\\Users\\Ada', 'D:\\Profiles\\Ada'],
  ['win32', {}, 'C:\\Users\\Ada', 'C:\\Users\\Ada\\AppData\\Roaming'],
] as const)('on %s with %o, data lies where it is looked for', (platform, env, home, folder) => {
  expect(dataHome({ platform, env }, home)).toBe(folder);
});
