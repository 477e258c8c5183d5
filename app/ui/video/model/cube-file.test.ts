/*
 * Runs parseCubeLut on tables of two points an axis. One test feeds it comments, loose number
 * forms, a long name and an input range; the other expects a certain sentence for each refused
 * text. The shared rows and the file helper give a sound table that a case can spoil in one place.
 */
import { expect, test } from 'vitest';
import { parseCubeLut } from './cube-file.ts';

/**
 * Each row holds its own coordinates, with red changing fastest, so the table leaves colours as
 * they are.
 */
const rows = '0 0 0\n1 0 0\n0 1 0\n1 1 0\n0 0 1\n1 0 1\n0 1 1\n1 1 1\n';
const file = (headers = '', body = rows): string => `LUT_3D_SIZE 2\n${headers}\n${body}`;

test('reads a file with all that makers put around its numbers', () => {
  // The slice drops the six characters of the first row, for which `.5 1. -2e-1` steps in, so the
  // count stays at eight.
  const text = `TITLE "No. #1" # by hand\r\n# made\n\nLUT_3D_SIZE 2.0\nDOMAIN_MAX 1 2 4\n.5 1. -2e-1 # first\n${rows.slice(6)}`;
  const { values, ...lut } = parseCubeLut(text, 'n'.repeat(200));
  expect(values.slice(0, 6)).toEqual([0.5, 1, -0.2, 1, 0, 0]);
  const domain = { domainMin: [0, 0, 0], domainMax: [1, 2, 4] };
  expect(lut).toEqual({ name: 'n'.repeat(160), size: 2, ...domain, enabled: true, strength: 1 });
  expect(parseCubeLut(file('LUT_3D_INPUT_RANGE -1 2'), '')).toMatchObject({
    domainMin: [-1, -1, -1],
    domainMax: [2, 2, 2],
  });
});

// The first text has about 17 million characters, under the limit, but its two-byte letters make
// 34 MB.
test.each([
  ['too many bytes', `#${'é'.repeat(17 * 2 ** 20)}`, 'LUT exceeds 32 MB'],
  ['a size too large', 'LUT_3D_SIZE 66', 'Supported 3D LUT sizes are 2-65'],
  ['a second size', file('LUT_3D_SIZE 2'), 'Duplicate or misplaced LUT header'],
  ['a header after a row', `${file()}DOMAIN_MIN 0 0 0`, 'Duplicate or misplaced LUT header'],
  ['two ranges', file('LUT_3D_INPUT_RANGE 0 1\nDOMAIN_MAX 1 1 1'), 'Conflicting LUT input ranges'],
  ['an empty range', file('LUT_3D_INPUT_RANGE 1 1'), 'Invalid LUT input range'],
  ['a short domain', file('DOMAIN_MIN 0 0'), 'Invalid LUT domain'],
  ['a 1D table', `LUT_1D_SIZE 2\n${rows}`, '1D/combined LUTs are unsupported'],
  ['a row before the size', rows, '1D/combined LUTs are unsupported'],
  ['a hexadecimal number', file('', '0x1 0 0'), '1D/combined LUTs are unsupported'],
  ['a row too many', `${file()}0 0 0`, 'Too many LUT rows'],
  ['a row too few', file('', rows.slice(6)), 'Invalid or unsupported 3D LUT'],
  ['a number too large', file('', rows.replace('1', '70000')), 'Invalid or unsupported 3D LUT'],
  ['a domain without width', file('DOMAIN_MAX 1 1 0'), 'Invalid or unsupported 3D LUT'],
])('refuses %s', (_, text, sentence) => expect(() => parseCubeLut(text, '')).toThrow(sentence));
