import { expect, test } from 'vitest';
import { meantReference, scriptureSuggestions } from './scripture-suggestions.ts';

const verses = (chapter: string, ...numbers: number[]) => numbers.map((verse) => `${chapter}:${verse}`);

test.each([
  [' ', ['John 3:16', 'Psalm 23:1', 'Romans 8:28', 'Matthew 6:33', 'Philippians 4:13']],
  ['ph', ['Zephaniah 1', 'Ephesians 1', 'Philippians 1', 'Philemon 1']],
  ['jo', ['Joshua 1', 'Job 1', 'Joel 1', 'Jonah 1', 'John 1', '1 John 1']],
  ['john:', ['John 1', '1 John 1', '2 John 1', '3 John 1']],
  ['psalm 200', verses('Psalm 150', 1, 2, 3, 5)],
  ['psalm 117:2', verses('Psalm 117', 2)],
  ['1 john 3:', verses('1 John 3', 1, 2, 3, 4, 5, 6)],
  ['Eph 2:8', verses('Ephesians 2', 8, 9, 10, 11, 12, 13)],
  ['Is 53:5', verses('Isaiah 53', 5, 6, 7, 8, 9, 10)],
  ['Ez 37', verses('Ezekiel 37', 1, 2, 3, 5, 10, 16)],
  ['Jud 4', verses('Judges 4', 1, 2, 3, 5, 10, 16)],
  ['john 3:abc', []],
  ['john 3:16-18', []],
])('“%s”', (typed, suggested) => expect(scriptureSuggestions(typed)).toEqual(suggested));

test.each([
  ['Psalm 23', 'Psalm 23'],
  ['jn3:16', 'John 3:16'],
  ['John 3:16-18', 'John 3:16-18'],
  ['jud 4', 'Judges 4:1'],
  ['rom', 'Romans 1'],
  ['', 'John 3:16'],
])('Enter on “%s” adds %s', (typed, meant) => expect(meantReference(typed)).toBe(meant));
