import { expect, test } from 'vitest';
import { readTextFile } from './read-text-file.ts';

test.each([
  ['UTF-8', Buffer.from('\uFEFFSeñor')],
  ['UTF-16', Buffer.from('\uFEFFSeñor', 'utf16le')],
  ['UTF-16, high byte first', Buffer.from('\uFEFFSeñor', 'utf16le').swap16()],
  ['the western code page', Buffer.from('Señor', 'latin1')],
])('a file in %s keeps its letters', async (_, bytes) => expect(await readTextFile(new Blob([bytes]))).toBe('Señor'));

test.each([
  ['1250', String.raw`past\'fd\'f8 \u345\'f8`, String.raw`pastýř \u345?`],
  ['1251', String.raw`\'c1\'ee\'e3`, 'Бог'],
  ['936', "\\'d6\n\\'d0 \\u20013\\'d6\\'d0", String.raw`中 \u20013?`],
])('an RTF file in code page %s keeps its letters', async (page, written, read) => {
  const head = String.raw`{\rtf1\ansi\ansicpg${page}\deff0 `;
  expect(await readTextFile(new Blob([`${head}${written}}`]))).toBe(`${head}${read}}`);
});

test('a word processor’s document is refused', async () => {
  const document = new Blob([Buffer.from('PK\x03\x04\x14\0\x06\0\b\0', 'latin1')]);
  await expect(readTextFile(document)).rejects.toThrow('not plain text');
});
