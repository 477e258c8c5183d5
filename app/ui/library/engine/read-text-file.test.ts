import { expect, test } from 'vitest';
import { readTextFile } from './read-text-file.ts';

test.each([
  ['UTF-8', Buffer.from('\uFEFFSeñor')],
  ['UTF-16', Buffer.from('\uFEFFSeñor', 'utf16le')],
  ['UTF-16, high byte first', Buffer.from('\uFEFFSeñor', 'utf16le').swap16()],
  ['the western code page', Buffer.from('Señor', 'latin1')],
])('a file in %s keeps its letters', async (_, bytes) => expect(await readTextFile(new Blob([bytes]))).toBe('Señor'));
