/*
 * Checks that a second call neither loses a feature switched off earlier nor names the added one
 * twice, and that a list on Linux stays untouched.
 */
import { expect, test } from 'vitest';
import { configureWindowsAudioPriority } from './audio-priority.ts';

test.each([
  ['win32', '--disable-features=Translate,CalculateNativeWinOcclusion'],
  ['linux', '--disable-features=Translate'],
] as const)('on %s, what was switched off stays off', (platform, expected) => {
  const switches = ['--disable-features=Translate'];
  configureWindowsAudioPriority(switches, platform);
  configureWindowsAudioPriority(switches, platform);
  expect(switches).toEqual([expected]);
});
