export const isRtf = (text: string): boolean => /\\(?:rtf|par|'[0-9a-f]{2})/i.test(text.slice(0, 400));

/** A brace; a letter by its Unicode number or by its byte; a control word or sign; or plain text. */
const TOKEN = /([{}])|\\(?:u(-?\d+) ?|'([0-9a-f]{2})|([a-z]+)(-?\d+)? ?|([^a-z]))|([^\\{}]+)/gi;

/** Groups that are not part of the page. Those that begin with `\*` aren't either. */
const asides = new Set(
  (
    'fonttbl colortbl stylesheet info listtable listoverridetable listtext pntext pict nonshppict ' +
    'header headerl headerr headerf footer footerl footerr footerf footnote xe tc'
  ).split(' '),
);

const signs: Readonly<Record<string, string>> = {
  par: '\n',
  line: '\n',
  '\n': '\n',
  tab: ' ',
  emspace: ' ',
  enspace: ' ',
  '~': ' ',
  _: '-',
  '\\': '\\',
  '{': '{',
  '}': '}',
  lquote: '‘',
  rquote: '’',
  ldblquote: '“',
  rdblquote: '”',
  endash: '–',
  emdash: '—',
  bullet: '•',
};

/** They end a line only where there is one. */
const lineEnds = new Set(['pard', 'cell', 'nestcell', 'row', 'nestrow', 'sect', 'page', 'column']);

/** Windows' western code page, from 0x80 to where it meets Unicode. Letters of others are read with the file. */
const WESTERN_SIGNS = '€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ';

function western(hex: string): string {
  const code = Number.parseInt(hex, 16);
  return WESTERN_SIGNS[code - 0x80] ?? String.fromCharCode(code);
}

/** `fallback`: how many signs for older readers stand behind a letter's Unicode number. */
type Group = { readonly aside: boolean; readonly fallback: number };

export function withoutRtf(text: string): string {
  const bytesOfLetter = /\\ansicpg9\d\d\b/.test(text.slice(0, 400)) ? 2 : 1;
  // Word processors wrap the file's lines anywhere, even inside a word. Only `\par` ends a line of the page.
  const isWrapped = text.trimStart().startsWith('{\\rtf');
  const outer: Group[] = [];
  let group: Group = { aside: false, fallback: 1 };
  let skipped = 0;
  let written = '';
  for (const [, brace, unicode, hex, word, value, sign, plain] of text.matchAll(TOKEN)) {
    const words = isWrapped ? plain?.replaceAll('\n', '') : plain;
    if (words === '') continue;
    if (hex && skipped > 0) {
      skipped -= 1;
      continue;
    }
    let shown = signs[word ?? sign ?? ''] ?? '';
    if (words) shown = words.slice(Math.min(skipped, group.fallback));
    else if (hex) shown = western(hex);
    else if (unicode) shown = String.fromCharCode(Number(unicode));
    else if (brace === '{') outer.push(group);
    else if (brace) group = outer.pop() ?? group;
    else if (sign === '*' || asides.has(word ?? '')) group = { ...group, aside: true };
    // The words of a text box stand inside of its drawing.
    else if (word === 'shptxt') group = { ...group, aside: false };
    else if (word === 'uc') group = { ...group, fallback: Number(value) };
    else if (lineEnds.has(word ?? '') && written && !written.endsWith('\n')) shown = '\n';
    if (!group.aside) written += shown;
    // Some write one sign for older readers, and that in the two bytes of its letter.
    skipped = unicode && group.fallback ? Math.max(group.fallback, bytesOfLetter) : 0;
  }
  return written;
}
