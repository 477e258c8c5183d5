/** What is no drawing but a picture in one, which may be far larger than its file; and what takes seconds to paint. */
const HEAVY = [
  /<([^\s<>/:]+:)?(image|filter|foreignObject)[\s/>]/,
  /\bdata:(?!font\/|application\/(x-)?font)/i,
  /\b(blur|drop-shadow)\(/i,
  // Drawing programs shorten addresses so. Anything else could stand for what is looked for here.
  /<!ENTITY\s+\S+\s+(?!"https?:[^"<&]*")/,
];

/** Begins another alphabet. */
const ESCAPE = '\u001b';

const charOf = (code: string, base: number): string => String.fromCharCode(Number.parseInt(code, base));

/**
 * Whether an SVG is made of lines and words alone. Only the page can paint one, and everything else waits meanwhile: a
 * project file must not bring what holds it up.
 */
export function isPlainDrawing(svg: string): boolean {
  // Two bytes for a letter leave a gap at each.
  const plain = svg.replaceAll('\0', '');
  const unescaped = plain
    .replace(/&#x([\da-f]+);/gi, (_, code) => charOf(code, 16))
    .replace(/&#(\d+);/g, (_, code) => charOf(code, 10))
    .replace(/\\([\da-f]{1,6})\s?/gi, (_, code) => charOf(code, 16));
  return !plain.includes(ESCAPE) && !HEAVY.some((sign) => sign.test(plain) || sign.test(unescaped));
}
