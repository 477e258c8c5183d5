export const isRtf = (text: string): boolean => /\\(?:rtf|par|'[0-9a-f]{2})/i.test(text.slice(0, 400));

/** Fonts, colours, styles and the writer's notes: groups that are not part of the page. */
const TABLE = /\{\\(?:fonttbl|colortbl|stylesheet|info|\*)(?:[^{}]|\{(?:[^{}]|\{[^{}]*\})*\})*\}/g;

/** A letter by its Unicode number, with the stand-in for older readers behind it; by its byte; or a control word. */
const CONTROL = /\\(?:u(-?\d+) ?(?:\?|\\'[0-9a-f]{2})?|'([0-9a-f]{2})|([a-z]+)(?:-?\d+)? ?|\n)/gi;

/** Windows' western code page, from 0x80 to where it meets Unicode. */
const WESTERN_SIGNS = '€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ';

const signs = new Map(
  Object.entries({
    par: '\n',
    pard: '\n',
    line: '\n',
    tab: ' ',
    lquote: '‘',
    rquote: '’',
    ldblquote: '“',
    rdblquote: '”',
    endash: '–',
    emdash: '—',
  }),
);

export function withoutRtf(text: string): string {
  // Word processors wrap the file's lines anywhere, even inside a word. Only `\par` ends a line of the page.
  const unwrapped = text.startsWith('{\\rtf')
    ? text.replace(/(\\[a-z]+-?\d*)\n/gi, '$1 ').replace(/(?<!\\)\n/g, '')
    : text;
  return unwrapped
    .replace(TABLE, '')
    .replace(CONTROL, (_, unicode?: string, hex?: string, word = 'par') => {
      if (unicode) return String.fromCharCode(Number(unicode));
      if (!hex) return signs.get(word.toLowerCase()) ?? '';
      const code = Number.parseInt(hex, 16);
      return WESTERN_SIGNS[code - 0x80] ?? String.fromCharCode(code);
    })
    .replace(/[{}]/g, '');
}
