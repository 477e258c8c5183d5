/*
 * Turns the text of a `.cube` file into a 3D LUT or refuses it. The byte length is checked first;
 * then a line is skipped, handed to readHeader or taken as a row of three numbers. The lines share
 * the headers seen, the size and the growing list of values, so headers must come before the first
 * row. Faults that show only at the end, such as too few rows, are left to validateLut.
 */
import { isWholeWithin } from '../../../shared/check.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type Lut3D, validateLut } from './lut.ts';

export const LARGEST_LUT_FILE = 32 * 2 ** 20;
export const TOO_LARGE = 'LUT exceeds 32 MB';

const headers = ['LUT_3D_SIZE', 'DOMAIN_MIN', 'DOMAIN_MAX', 'LUT_3D_INPUT_RANGE'];
const TITLE = /^TITLE\s+"[^"\r]*"\s*(#.*)?$/;
const DECIMAL = /^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i;

/** Reads a `.cube` file. Fails with a sentence for the operator, the first that applies. */
export function parseCubeLut(text: string, name: string): Lut3D {
  refuseUnless(fitsLimit(text), TOO_LARGE);
  const seen = new Set<string>();
  const values: number[] = [];
  let size = 0;
  let [domainMin, domainMax] = [
    [0, 0, 0],
    [1, 1, 1],
  ];

  function readHeader(keyword: string, numbers: number[]): void {
    refuseUnless(!seen.has(keyword) && values.length === 0, 'Duplicate or misplaced LUT header');
    seen.add(keyword);
    const [first = Number.NaN, second = Number.NaN] = numbers;
    if (keyword === 'LUT_3D_SIZE') {
      refuseUnless(numbers.length === 1 && isWholeWithin(2, 65)(first), 'Supported 3D LUT sizes are 2-65');
      size = first;
      return;
    }
    // The present keyword is already in the set, so the clash is found whichever of the two came
    // first.
    const hasDomain = seen.has('DOMAIN_MIN') || seen.has('DOMAIN_MAX');
    refuseUnless(!(hasDomain && seen.has('LUT_3D_INPUT_RANGE')), 'Conflicting LUT input ranges');
    const areFinite = numbers.every(Number.isFinite);
    if (keyword === 'LUT_3D_INPUT_RANGE') {
      refuseUnless(numbers.length === 2 && areFinite && second > first, 'Invalid LUT input range');
      domainMin = [first, first, first];
      domainMax = [second, second, second];
      return;
    }
    refuseUnless(numbers.length === 3 && areFinite, 'Invalid LUT domain');
    if (keyword === 'DOMAIN_MIN') domainMin = numbers;
    else domainMax = numbers;
  }

  for (const line of text.split('\n')) {
    // Titles are matched before comments are cut, because the quotes may hold a `#`.
    if (TITLE.test(line.trim())) continue;
    const tokens = (line.split('#', 1)[0] ?? '').trim().split(/\s+/);
    const [keyword = ''] = tokens;
    if (keyword === '') continue;
    if (headers.includes(keyword)) {
      readHeader(keyword, tokens.slice(1).map(Number));
      continue;
    }
    // Number would also accept `0x1`, hence the pattern. Unknown keywords end up here too and are
    // refused.
    const isRow = size > 0 && tokens.length === 3 && tokens.every((token) => DECIMAL.test(token));
    refuseUnless(isRow, 'Expected a 3D .cube LUT; 1D/combined LUTs are unsupported');
    for (const token of tokens) values.push(Number(token));
    // Checked at each row, so a surplus is not gathered first: size 2 allows 24 numbers.
    refuseUnless(values.length <= size ** 3 * 3, 'Too many LUT rows');
  }
  return validateLut({ name: name.slice(0, 160), size, values, domainMin, domainMax, enabled: true, strength: 1 });
}

/** As UTF-8, where a letter takes up to three bytes and a pair of surrogates four. */
function fitsLimit(text: string): boolean {
  // No UTF-16 unit needs more than three bytes, so a short text passes without the walk.
  if (3 * text.length <= LARGEST_LUT_FILE) return true;
  let bytes = text.length;
  for (let at = 0; at < text.length && bytes <= LARGEST_LUT_FILE; at += 1) {
    const code = text.charCodeAt(at);
    const isSurrogate = code >= 0xd800 && code <= 0xdfff;
    // One byte a unit is already counted: `é` adds 1, `€` adds 2, and each half of a surrogate
    // pair adds 1.
    if (code >= 0x80) bytes += code < 0x800 || isSurrogate ? 1 : 2;
  }
  return bytes <= LARGEST_LUT_FILE;
}
