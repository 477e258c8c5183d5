import { expect, test } from 'vitest';
import { starterSong } from '../../queue/model/starter.ts';
import { wordsOnAir } from './words-on-air.ts';

const taken = '[Verse]\none\ntwo\n[Chorus]\nholy\nlord\n[Verse]\nthree\nfuor\n[Chorus]\nholy\nlord';

/** Program shows two lines, from the third page on. */
test.each([
  ['as it was taken', taken, 4, [4, 5], [], false],
  ['with a typo mended', taken.replace('fuor', 'four'), 4, [4], ['fuor'], true],
  ['with a line above', `new\n${taken}`, 4, [5, 6], [], true],
  ['without the first chorus', taken.replace('holy\nlord\n', ''), 6, [4, 5], [], true],
  ['with the first chorus changed', taken.replace('holy', 'Holy'), 2, [3], ['holy'], true],
  ['emptied', '', 4, [], ['three', 'fuor'], true],
])('LIVE stands beside the words on air in a song %s', (_, content, liveSongLineOffset, places, replaced, isEdited) => {
  const song = { ...starterSong, content };
  const liveCue = { ...starterSong, content: taken };
  const found = wordsOnAir(song, { liveCue, liveSongLineOffset, liveLinesPerScroll: 2 });
  expect(found).toEqual({ places: new Set(places), replaced, isEdited });
});
