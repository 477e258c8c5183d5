import { isRtf, withoutRtf } from './rtf.ts';

/** From `[G]` to `[Cadd9]`, `[A7sus4]` and `[F#m7b5/C]`. */
const CHORD = /\[[A-G][#b]?(?:maj|min|sus|dim|aug|add|[mM\d+]|[#b](?=\d))*(?:\/[A-G][#b]?)?\]/g;

/** The words of a lyrics file, without what RTF, HTML, XML, ChordPro or subtitles put around them. */
export function normaliseSongText(text: string): string {
  const lines = text.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n');
  return withoutDirectives(withoutTags(isRtf(lines) ? withoutRtf(lines) : withoutSubtitleTimes(lines)))
    .replace(CHORD, '')
    .replace(/[ \t]+$/gm, '')
    .trim();
}

/** A subtitle's number and times. The first one opens a verse, or the first line sung would be taken for the title. */
const SUBTITLE = /^\d+\n[\d:,.]+ --> .*\n/gm;
const withoutSubtitleTimes = (text: string): string => text.replace(SUBTITLE, (_, at) => (at === 0 ? '[Verse]\n' : ''));

const entities = new Map(
  Object.entries({
    nbsp: ' ',
    amp: '&',
    quot: '"',
    apos: "'",
    lsquo: '‘',
    rsquo: '’',
    ldquo: '“',
    rdquo: '”',
    ndash: '–',
    mdash: '—',
    hellip: '…',
  }),
);

function withoutTags(text: string): string {
  return text
    .replace(/<(style|script)\b.*?<\/\1>/gis, '')
    .replace(/<br\s*\/?>|<\/(?:p|div|h[1-6]|title|section|slide|verse|lyrics|lines|song)>/gi, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(?:#(\d{1,5}|x[\da-f]{1,4})|([a-z]+));/gi, (entity, code?: string, name = '') =>
      code ? String.fromCodePoint(Number(`0${code}`)) : (entities.get(name.toLowerCase()) ?? entity),
    );
}

function withoutDirectives(text: string): string {
  return text
    .replace(/\{(?:title|t|artist)\s*:\s*([^}]*)\}/gi, '$1\n')
    .replace(/\{(?:start_of_chorus|soc)\}/gi, '[Chorus]\n')
    .replace(/\{(?:start_of_verse|sov)\}/gi, '[Verse]\n')
    .replace(/\{(?:start_of_bridge|sob)\}/gi, '[Bridge]\n')
    .replace(/\{(?:end_of_(?:chorus|verse|bridge)|eo[cvb])\}/gi, '\n')
    .replace(/\{comment\s*:\s*([^}]*)\}/gi, '[$1]\n')
    .replace(/\{[^}]*\}/g, '');
}
