import type { Cue } from './cue.ts';

/**
 * What the library notes of a song by itself: how it came in, or which of its lists it stands in. It means nothing to the
 * audience.
 */
const LIBRARY_NOTE = new RegExp(
  `^(?:${[
    '\\d+ (?:detected )?sections',
    'Imported song(?: \\d+)?',
    'Custom',
    'Public domain hymn',
    'Classic gospel list',
    'Popular worship list',
    'Tenzi za Ibada catalog',
    'English counterpart / TZI \\d+',
  ].join('|')})$`,
);

/** What stands over a song's words, on Program and in the stream. */
export function songHeading({ reference, title }: Pick<Cue, 'reference' | 'title'>): string {
  return reference === '' || LIBRARY_NOTE.test(reference) ? title : reference;
}
