import { expect, test } from 'vitest';
import { refuseServerPath } from './server-path.ts';

test.each([
  ['\\\\stranger.example\\share\\take.json', 'win32', false],
  ['//stranger.example/share/take.json', 'win32', false],
  ['\\\\?\\UNC\\stranger.example\\share', 'win32', false],
  ['C:\\Takes\\take.json', 'win32', true],
  ['//srv/takes/take.json', 'linux', true],
] as const)('%s on %s: %s', (path, platform, isTaken) => {
  const look = () => refuseServerPath(path, platform);
  if (isTaken) expect(look).not.toThrow();
  else expect(look).toThrow('another computer');
});
