import { expect, test } from 'vitest';
import { importSongs } from '../model/song-import.ts';
import { readTextFile } from './read-text-file.ts';

test.each([
  ['UTF-8', Buffer.from('\uFEFFSeñor')],
  ['UTF-16', Buffer.from('\uFEFFSeñor', 'utf16le')],
  ['UTF-16, high byte first', Buffer.from('\uFEFFSeñor', 'utf16le').swap16()],
  ['the western code page', Buffer.from('Señor', 'latin1')],
])('a file in %s keeps its letters', async (_, bytes) => expect(await readTextFile(new Blob([bytes]))).toBe('Señor'));

test.each([
  ['XML', '<?xml version="1.0" encoding="cp1250"?><title>past\xfd\xf8</title>', 'pastýř'],
  ['a web page', '<html><meta http-equiv=Content-Type content="text/html; charset=windows-1251">\xc1\xee\xe3', 'Бог'],
  ['XML that is UTF-8 all the same', '<?xml version="1.0" encoding="cp1250"?>Se\xc3\xb1or', 'Señor'],
  ['XML in an encoding that nobody knows', '<?xml version="1.0" encoding="ours"?>Se\xf1or', 'Señor'],
])('%s is read in the encoding that it names', async (_, bytes, read) =>
  expect(await readTextFile(new Blob([Buffer.from(bytes, 'latin1')]))).toContain(read),
);

const wide = '<?xml version="1.0" encoding="UTF-16"?><title>Señor</title>';

test.each([
  ['low', Buffer.from(wide, 'utf16le')],
  ['high', Buffer.from(wide, 'utf16le').swap16()],
])('XML that says UTF-16 is believed without a byte order mark, the %s byte first', async (_, bytes) =>
  expect(await readTextFile(new Blob([bytes]))).toBe(wide),
);

test.each([
  ['1250', String.raw`past\'fd\'f8 \u345\'f8`, 'pastýř ř'],
  ['1251', String.raw`\'c1\'ee\'e3`, 'Бог'],
  ['936', "\\'d6\n\\'d0 \\u20013\\'d6\\'d0", '中 中'],
  ['936', String.raw`\uc2\u20013\'d6\'d0\'d6\'d0 {\uc1\u20013?}one`, '中中 中one'],
])('an RTF file in code page %s keeps its letters: %s', async (page, written, read) => {
  const file = new Blob([String.raw`{\rtf1\ansi\ansicpg${page}\deff0 ${written}}`]);
  const [song] = importSongs(await readTextFile(file), 'a.rtf');
  expect(song?.content).toBe(`[Verse 1]\n${read}`);
});

test('a word processor’s document is refused', async () => {
  const document = new Blob([Buffer.from('PK\x03\x04\x14\0\x06\0\b\0', 'latin1')]);
  await expect(readTextFile(document)).rejects.toThrow('not plain text');
});
