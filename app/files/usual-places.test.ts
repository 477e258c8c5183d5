import { expect, test } from 'vitest';
import { usualPlaces } from './usual-places.ts';

test.each([
  ['linux', '/home/ada', '/home/ada/Documents', '/run/media/ada'],
  ['darwin', '/Users/ada', '/Users/ada/Documents', '/Volumes'],
  ['win32', 'C:\\Users\\Ada', 'C:\\Users\\Ada\\Documents', 'E:\\'],
] as const)('on %s a dialog leads to the documents and to a stick', (platform, home, documents, stick) => {
  const paths = usualPlaces(platform, home).map(({ path }) => path);
  expect(paths[0]).toBe(documents);
  expect(paths).toContain(stick);
});
