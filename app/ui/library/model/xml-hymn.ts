import { normaliseSongText } from './song-markup.ts';
import { type SectionText, splitSongSections } from './song-text.ts';
import { compactLines } from './text.ts';

type Hymn = { readonly title: string; readonly detail: string; readonly sections: readonly SectionText[] };

/** Each element of this name: its attributes, and what it holds. One that is never closed holds the rest. */
const elements = (xml: string, name: string) =>
  [...xml.matchAll(new RegExp(`<${name}(\\s[^<>]*)?(?<!/)>(.*?)(?:</${name}>|$)`, 'gis'))].map(
    ([, attributes = '', inside = '']) => ({ attributes, inside }),
  );

const firstWords = (xml: string, name: string): string =>
  normaliseSongText(elements(xml, name)[0]?.inside ?? '').replace(/\s+/g, ' ');

/** The hymns of a file that keeps its words in `<lyrics>`. Themes, licence numbers and the like stand outside of that. */
export function xmlHymns(text: string): readonly Hymn[] {
  return text
    .replace(/<!--.*?(?:-->|$)/gs, '')
    .replace(/<!\[CDATA\[|\]\]>/g, '')
    .split(/<\/song>/i)
    .flatMap((song) => {
      const [lyrics] = elements(song, 'lyrics');
      if (!lyrics) return [];
      return {
        title: firstWords(song, 'title'),
        detail: firstWords(song, 'author'),
        sections: sectionsOf(lyrics.inside),
      };
    });
}

/** By the first letter of a verse's name. The key for the second verse must not go to a pre-chorus. */
const labels: Readonly<Record<string, string>> = {
  c: 'Chorus',
  p: 'Chorus',
  b: 'Bridge',
  t: 'Tag',
  i: 'Intro',
  e: 'Ending',
};

function sectionsOf(lyrics: string): readonly SectionText[] {
  const verses = elements(lyrics, 'verse');
  if (verses.length === 0) return splitSongSections(linesOf(withoutChordLines(lyrics)));
  return verses.map(({ attributes, inside }) => {
    const [, initial = ''] = /\bname\s*=\s*["'](.)/.exec(attributes.toLowerCase()) ?? [];
    return { label: labels[initial] ?? 'Verse', content: linesOf(inside) };
  });
}

/** Lyrics without verses have chords on lines that begin with a dot, and a lone `[C]` or `[B]` is a heading, no chord. */
const withoutChordLines = (lyrics: string): string =>
  lyrics
    .replace(/^\.(?!\.).*/gm, '')
    .replace(/^\[C\d?\] *$/gm, '[Chorus]')
    .replace(/^\[B\d?\] *$/gm, '[Bridge]');

/** Where tags end the lines, the file's own line breaks are only its indentation. */
function linesOf(xml: string): string {
  const sung = xml.replace(/<comment>.*?(?:<\/comment>|$)/gis, '').replace(/<\/line>/gi, '<br>');
  return compactLines(normaliseSongText(/<br\b/i.test(sung) ? sung.replace(/\s+/g, ' ') : sung));
}
