import { expect, test } from 'vitest';
import { clipOf, countingIds, noteOf, songOf } from '../testing/songs.ts';
import { defaultSongTrack } from './arrangement.ts';
import { splitClip } from './song-edits.ts';
import { validateSongArrangement } from './validate-song.ts';

const track = (fields: object, id = 'keys') => ({ tracks: { [id]: { ...defaultSongTrack('audio'), ...fields } } });
const clips = (...all: object[]) => ({
  clips: all.map((fields, index) => ({ ...clipOf({ id: `clip-${index}` }), ...fields })),
});
const notes = (count: number) => ({ notes: Array.from({ length: count }, (_, index) => noteOf(`n${index}`, 0, 1)) });

test.each([
  ['a loop of no length', { loopStart: 4, loopEnd: 4 }, 'Invalid song arrangement'],
  ['a tempo in words', { tempo: '120' }, 'Invalid song arrangement'],
  ['a list of tracks', { tracks: [] }, 'Invalid song arrangement'],
  ['a track named like a member of every object', track({}, 'constructor'), 'Invalid song track'],
  ['an unknown instrument', track({ instrument: 'kazoo' }), 'Invalid song track'],
  ['half a MIDI channel', track({ midiChannel: 1.5 }), 'Invalid song track'],
  ['an unknown voice setting', track({ voice: { vibrato: 1 } }), 'Invalid instrument voice'],
  ['a plug-in without a class', track({ plugin: { path: '', name: '' } }), 'Invalid VST3 insert'],
  ['a clip beyond the end', clips({ start: 28.0002 }), 'Invalid song clip'],
  ['a clip on no track', clips({ track: 'toString' }), 'Invalid song clip'],
  ['one id for two clips', clips({ id: 'a' }, { id: 'a' }), 'Invalid song clip'],
  ['one note too many', clips(notes(100_000), notes(1)), 'Invalid song clip'],
  ['half a take', clips({ takeIndex: 0.5 }), 'Invalid recording take'],
  ['a note beyond its clip', clips({ notes: [noteOf('a', 3, 1.0002)] }), 'Invalid MIDI note'],
  ['one id for two notes', clips({ notes: [noteOf('a', 0, 1), noteOf('a', 1, 1)] }), 'Invalid MIDI note'],
])('%s is refused', (_, fault, sentence) => {
  expect(() => validateSongArrangement({ ...songOf(), ...fault })).toThrow(sentence);
});

test('a clip that was checked before must still fit the song around it', () => {
  const song = songOf({ clips: [clipOf({ start: 28.00005 })] });
  validateSongArrangement(song);
  expect(() => validateSongArrangement({ ...song, length: 20 }, song)).toThrow('Invalid song clip');
  expect(() => validateSongArrangement({ ...song, tracks: {} }, song)).toThrow('Invalid song clip');
});

test('a split cuts a note across it, and goes on in the audio where it was', () => {
  const verse = clipOf({ start: 2, notes: [noteOf('a', 0, 1), noteOf('b', 1, 2)] });
  const before = songOf({ clips: [verse, clipOf({ id: 'voice', asset: 'voice', offset: 1 })] });
  const newId = countingIds();
  const song = splitClip('voice', 3)(splitClip('clip', 4)(before, newId), newId);
  validateSongArrangement(song);
  expect(song.clips).toMatchObject([
    { start: 2, length: 2, notes: [noteOf('a', 0, 1), noteOf('b', 1, 1)] },
    { start: 4, length: 2, notes: [noteOf('b', 0, 1)] },
    { start: 0, length: 3, offset: 1 },
    { start: 3, length: 1, offset: 2.5 },
  ]);
});
