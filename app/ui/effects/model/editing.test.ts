/*
 * Tests the effect models without any audio or page: starting points, equaliser bands, undo
 * history, notes, sketched curves and the filing of plugins. The expected numbers are worked out
 * from the formulas, so a change to a default, a clamp or a range shows up here.
 */
import { expect, test } from 'vitest';
import { validateBuiltinChains } from './builtin-insert.ts';
import { noHistory, recorded } from './editor-history.ts';
import { effectCatalog, isEffectKind } from './effect-catalog.ts';
import { categorizePlugin } from './effect-library.ts';
import { bandValues, eqBands, withBandAdded } from './eq-bands.ts';
import { nearestScaleNote, noteName } from './notes.ts';
import { previewCurve } from './preview-curve.ts';
import { coreProcessors } from './processors.ts';
import { startingPoints } from './starting-points.ts';

test('every starting point is an insert that can be stored', () => {
  for (const kind of Object.keys(effectCatalog).filter(isEffectKind)) {
    for (const values of Object.values(startingPoints(kind))) {
      // There is nothing to expect: the validator throws, and so fails the test, when a required
      // value is absent or one is out of range.
      validateBuiltinChains({ voice: [{ id: 'one', kind, bypass: false, values }] });
    }
  }
  const mixes = (kind: 'exciter' | 'tremolo') => Object.values(startingPoints(kind)).map(({ mix }) => mix);
  expect([mixes('exciter'), mixes('tremolo')]).toEqual([[0.1, 0.1, 0.5], [undefined]]);
});

test('bands go into an insert and come back; another takes the first that is off, and none the 25th place', () => {
  const bands = eqBands(startingPoints('equalizer')['Vocal clarity'] ?? {});
  expect(bands.filter(({ enabled }) => enabled).map(({ type, frequency }) => `${type} ${frequency}`)).toEqual([
    'highpass 90',
    'peaking 300',
    'peaking 3500',
    'highshelf 10000',
  ]);
  // Equal down to the ids, because eqBands numbers them by position and doesn't read them from the
  // values.
  expect(eqBands(bandValues(bands))).toEqual(bands);

  const add = (to: typeof bands) => withBandAdded(to, { frequency: 632, gain: 3 }, () => 'new');
  // The first four bands are on, so the fifth is reused and keeps its id. With just those four, a
  // band is appended under the new id. With all 24 on there is no place left.
  expect(add(bands)?.bands[4]).toMatchObject({ id: 'band-5', enabled: true, frequency: 632 });
  expect(add(bands.slice(0, 4))?.bands[4]).toMatchObject({ id: 'new', enabled: true });
  expect(add(bands.map((band) => ({ ...band, enabled: true })))).toBeUndefined();
});

test('an editor remembers thirty steps', () => {
  // The gains run from 0 to 30. The 31st step pushes out the oldest, so the list now begins with
  // gain 1.
  const { undo } = Array.from({ length: 31 }, (_, gain) => ({ gain })).reduce(recorded, noHistory);
  expect([undo.length, undo[0]]).toEqual([30, { gain: 1 }]);
});

// In C major, 61 isn't allowed, so 61.5 goes to 62; 63 lies midway between 62 and 64, and the
// lower wins. With the root at 1, 63 is the second degree and stays. Scale 9 doesn't exist, so
// 63.2 is merely rounded.
test.each([
  [61.5, 0, 1, 62],
  [63, 0, 1, 62],
  [63, 1, 1, 63],
  [63.2, 0, 9, 63],
])('note %f in key %i and scale %i goes to %i', (note, key, scale, nearest) =>
  expect(nearestScaleNote(note, key, scale)).toBe(nearest),
);

test('notes have names', () => {
  expect([440, 261.63, 233, 0].map((hertz) => noteName(hertz, 440))).toEqual(['A4', 'C4', 'A♯3', '—']);
});

const sketched = { ...effectCatalog, ...coreProcessors };
// At point 255 the level is 0 dB, 20 above the compressor's threshold: a ratio of 4 takes off 15
// dB, and 1 − (60 − 15) / 72 = 0.375. The closed gate ends at the lower clamp, 0.97.
test.each([
  ['compressor', { threshold: -20, ratio: 4, knee: 0, makeupGain: 0 }, false, 255, 0.375],
  ['gate', { threshold: -20, range: 0 }, false, 100, 0.97],
  ['delay', { time: 0.5, mix: 0.25, feedback: 0.3 }, false, 64, 0.925],
  ['reverb', { time: 2, mix: 1 }, true, 0, 0.5],
  ['gain', { gain: 12 }, true, 255, 0.1],
] as const)('the sketch of %s %o', (kind, values, bypass, point, height) => {
  const { sketch } = sketched[kind];
  // Narrows the type to sketches with a line, and fails the test for a kind that has none.
  if (typeof sketch === 'string' || sketch.view === 'response') return expect.unreachable();
  expect(previewCurve(sketch, values, bypass).line[point]).toBeCloseTo(height, 3);
});

// The word boundaries keep the "eq" in "Frequency" from counting, while the "proc" in "Processor"
// fits the compressors' sign.
test.each([
  ['Corvellan Studio EQ', 'EQ'],
  ['Frequency Shifter', 'Other'],
  ['Vocal Processor', 'Compressors'],
  ['Corvellan Gate / Expander', 'Dynamics'],
  ['Corvellan Auto Pan', 'Stereo'],
  ['Corvellan High / Low Cut', 'Other'],
])('%s is filed under %s', (name, category) => expect(categorizePlugin(name)).toBe(category));
