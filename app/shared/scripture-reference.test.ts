import { expect, test } from 'vitest';
import { parseScriptureReference, writeReference } from './scripture-reference.ts';

test.each([
  ['  JOHN   3:16  ', 'John 3:16'],
  ['Gen1:1', 'Genesis 1:1'],
  ['Psalms 23', 'Psalm 23'],
  ['ii samuel 7:12', '2 Samuel 7:12'],
  ['Ex 20:1-17', 'Exodus 20:1-17'],
  ['Judges 3', 'Judges 3'],
  ['Jude 3', 'Jude 1'],
  ['Philemon 1:5', 'Philemon 1:5'],
  ['Phil 4:13', 'Philippians 4:13'],
  ['John 0:0', 'John 1:1'],
  ['John 99:5-2', 'John 21:5'],
  ...['Psalm 1234', 'John 3 : 16', 'John 3:16-', 'John 3:16 kjv', 'Johnny 3', 'John'].map((text) => [text, undefined]),
])('“%s” is read as %s', (text = '', written) => {
  const reference = parseScriptureReference(text);
  expect(reference && writeReference(reference)).toBe(written);
});
