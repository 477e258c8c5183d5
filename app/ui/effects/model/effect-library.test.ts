/*
 * Checks which items a query and a filter let through, and in which order.
 */
import { expect, test } from 'vitest';
import { type EffectLibraryFilter, type EffectLibraryItem, filterEffectLibrary } from './effect-library.ts';

const item = (name: string, source: EffectLibraryItem['source'], own: Partial<EffectLibraryItem>) => ({
  id: name,
  name,
  source,
  ...own,
});

const items = [
  item('Meter', 'VST3', { category: 'Analysis' }),
  item('Cathedral', 'VST3', { category: 'Reverb', vendor: 'Stone Works' }),
  item('Room', 'Corvellan', { category: 'Reverb' }),
  item('Big Room', 'Corvellan', { category: 'Reverb' }),
  item('Organ', 'VST3', { category: 'EQ', instrument: true }),
  item('Piano', 'Corvellan', { instrument: true }),
];

// “Room” precedes “Big Room” because it begins as typed. “reverb” and “stone” are found in
// different fields of one item. “Analysis” isn't a known category, so Meter is under Other, and
// Organ is filed as an instrument despite its EQ category.
test.each<[string, EffectLibraryFilter | undefined, string[]]>([
  ['', undefined, ['Piano', 'Organ', 'Big Room', 'Room', 'Cathedral', 'Meter']],
  [' ROOM ', 'All', ['Room', 'Big Room']],
  ['reverb  stone', 'All', ['Cathedral']],
  ['', 'VST3 Instruments', ['Organ']],
  ['', 'Other', ['Meter']],
  ['', 'EQ', []],
])('“%s” under %s', (query, filter, names) => {
  expect(filterEffectLibrary(items, query, filter).map(({ name }) => name)).toEqual(names);
});
