/*
 * Runs typedPath and splitPath one after the other on a table of a label, the typed words, the
 * open folder and the two parts expected.
 */
import { expect, test } from 'vitest';
import { splitPath, typedPath } from './typed-path.ts';

test.each([
  ['a name', 'Easter.txt', '/home/ada', ['/home/ada/', 'Easter.txt']],
  ['a name at the top', 'Easter.txt', '/', ['/', 'Easter.txt']],
  ['a whole path', '/media/stick/Easter.txt', '/home/ada', ['/media/stick/', 'Easter.txt']],
  ['a backslash, which is a letter here', 'a\\b', '/home/ada', ['/home/ada/', 'a\\b']],
  ['a name on Windows', 'Easter.txt', 'C:\\Users\\Ada', ['C:\\Users\\Ada\\', 'Easter.txt']],
  ['a name on a drive of Windows', 'Easter.txt', 'D:\\', ['D:\\', 'Easter.txt']],
  ['a whole path on Windows', 'd:/Songs/Easter.txt', 'C:\\Users\\Ada', ['d:\\Songs\\', 'Easter.txt']],
  ['a path into a folder on Windows', 'Songs/Easter.txt', 'C:\\', ['C:\\Songs\\', 'Easter.txt']],
  ['a share on Windows', '\\\\desk\\Songs\\Easter.txt', 'C:\\', ['\\\\desk\\Songs\\', 'Easter.txt']],
])('%s', (_, typed, folder, parts) => {
  // Songs/Easter.txt typed in C:\ first becomes C:\Songs\Easter.txt and is then cut after its last
  // backslash. In /home/ada a backslash cuts nothing.
  expect(splitPath(typedPath(typed, folder))).toEqual(parts);
});
