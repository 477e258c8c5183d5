import { expect, test } from 'vitest';
import { clipOf, countingIds, noteOf, songOf } from '../testing/songs.ts';
import { recordNote } from './recorded-notes.ts';
import { soundsOf, splitTransportRange, startOfPass } from './transport.ts';
import { validateSongArrangement } from './validate-song.ts';

const looping = songOf({ loop: true, loopStart: 4, loopEnd: 8 });

test('a range is cut where the loop turns, and ends with the song', () => {
  expect(splitTransportRange(6, 11, looping)).toEqual([
    { from: 6, to: 8, absolute: 6 },
    { from: 4, to: 7, absolute: 8 },
  ]);
  expect(splitTransportRange(32, 40, songOf())).toEqual([]);
  expect(() => splitTransportRange(4, 6, { ...looping, loopEnd: 4.001 })).toThrow('Transport range too large');
});

test('a clip of any odd length starts exactly once in each pass of its loop, wherever the ticks fall', () => {
  for (let round = 1; round <= 500; round += 1) {
    const clip = clipOf({ asset: 'groove', start: round * 0.013, length: 1 + Math.sqrt(round) / 7 });
    const song = songOf({ loop: true, loopStart: clip.start, loopEnd: clip.start + clip.length, clips: [clip] });
    const turns = Array.from({ length: 21 }, (_, pass) => startOfPass(song, pass));
    const ticks = turns
      .slice(1)
      .flatMap((turn, pass) => [turn - 0.4, turn + ((pass % 3) - 1) * 1e-9].slice(0, pass < 19 ? 2 : 1));
    const starts = ticks
      .flatMap((to, index) => splitTransportRange(ticks[index - 1] ?? clip.start, to, song))
      .flatMap((piece) => soundsOf(song, piece, piece.from === song.loopStart));
    expect(starts.map(({ at }) => at.toFixed(6))).toEqual(turns.slice(0, 20).map((turn) => turn.toFixed(6)));
  }
});

test('as the loop turns, what lies across its start goes on from there, and all ends with it', () => {
  const notes = clipOf({ length: 12, notes: [noteOf('a', 3, 2), noteOf('b', 7, 3), noteOf('c', 8, 1)] });
  const audio = clipOf({ id: 'audio', asset: 'voice', start: 2, length: 8 });
  const song = { ...looping, clips: [notes, audio, { ...audio, id: 'muted', muted: true }] };
  const pass = { from: 4, to: 8, absolute: 12 };
  expect(soundsOf(song, pass, true)).toMatchObject([
    { kind: 'note', at: 12, beats: 1 },
    { kind: 'note', at: 15, beats: 1 },
    { kind: 'audio', at: 12, beats: 4, offset: 1 },
  ]);
  expect(soundsOf(song, pass, false)).toMatchObject([{ at: 15 }]);
});

test.each([
  [
    'held across the turn',
    7,
    9,
    0,
    [
      { muted: true, notes: [{ beat: 3, length: 1 }] },
      { name: 'MIDI take 2', muted: false, notes: [{ beat: 0, length: 1 }] },
    ],
  ],
  ['quantized', 5.125, 5.625, 1, [{ start: 4, notes: [{ beat: 1, length: 0.5 }] }]],
  [
    'quantized onto the end',
    7.9,
    8,
    0.25,
    [{ notes: [{ beat: expect.closeTo(3.999, 6), length: expect.closeTo(0.001, 6) }] }],
  ],
])('a recorded note that is %s', (_, start, end, grid, clips) => {
  const song = recordNote({ track: 'keys', pitch: 60, velocity: 1, start }, end, grid, 'take')(looping, countingIds());
  validateSongArrangement(song);
  expect(song.clips).toMatchObject(clips);
});
