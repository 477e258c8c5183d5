const CHORD = /\[[A-G][#b]?(?:m|maj|min|sus|dim|aug)?\d*(?:\/[A-G][#b]?)?\]/g;

/** The words of a lyrics file, without what RTF, HTML, XML or ChordPro put around them. */
export function normaliseSongText(text: string): string {
  const lines = text.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n');
  return withoutDirectives(withoutTags(isRtf(lines) ? withoutRtf(lines) : lines))
    .replace(CHORD, '')
    .replace(/[ \t]+$/gm, '')
    .trim();
}

const isRtf = (text: string): boolean => /\\(?:rtf|par|'[0-9a-f]{2})/i.test(text.slice(0, 400));

/** Fonts, colours, styles and the writer's notes: groups that are not part of the page. */
const RTF_TABLE = /\{\\(?:fonttbl|colortbl|stylesheet|info|\*)(?:[^{}]|\{(?:[^{}]|\{[^{}]*\})*\})*\}/g;

/** Windows' western code page, from 0x80 to where it meets Unicode. */
const WESTERN_SIGNS = '€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ';

function withoutRtf(text: string): string {
  return text
    .replace(RTF_TABLE, '')
    .replace(/\\(?:'([0-9a-f]{2})|([a-z]+)(?:-?\d+)? ?|\n)/gi, (_, hex?: string, word = 'par') => {
      if (!hex) return /^(?:pard?|line)$/i.test(word) ? '\n' : '';
      const code = Number.parseInt(hex, 16);
      return WESTERN_SIGNS[code - 0x80] ?? String.fromCharCode(code);
    })
    .replace(/[{}]/g, '');
}

function withoutTags(text: string): string {
  return text
    .replace(/<br\s*\/?>|<\/(?:p|div|section|slide|verse|lyrics|lines|song)>/gi, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&nbsp;/gi, ' ')
    .replace(/&amp;/gi, '&')
    .replace(/&quot;/gi, '"')
    .replace(/&#39;/g, "'");
}

function withoutDirectives(text: string): string {
  return text
    .replace(/\{(?:title|artist)\s*:\s*([^}]*)\}/gi, '$1\n')
    .replace(/\{(?:start_of_chorus|soc)\}/gi, '[Chorus]\n')
    .replace(/\{(?:start_of_verse|sov)\}/gi, '[Verse]\n')
    .replace(/\{(?:start_of_bridge|sob)\}/gi, '[Bridge]\n')
    .replace(/\{(?:end_of_(?:chorus|verse|bridge)|eo[cvb])\}/gi, '\n')
    .replace(/\{comment\s*:\s*([^}]*)\}/gi, '[$1]\n')
    .replace(/\{[^}]*\}/g, '');
}
