/*
 * Feeds `validateGuestsSection` sections with one thing wrong, from the layout down to a guest's
 * single field, and expects an error that names the faulty part.
 */
import { expect, test } from 'vitest';
import { validateGuestsSection } from './guests-section.ts';

/**
 * The fields are spread last so that they can replace `live`.
 */
const withGuest = (fields: object) => ({ layout: 'strip', guests: [{ id: 'anna', live: true, ...fields }] });

test.each([
  [undefined, 'Invalid guest snapshot'],
  [{ layout: 'row', guests: [] }, 'Invalid guest snapshot'],
  [{ layout: 'grid', guests: [null] }, 'Invalid saved guest'],
  [withGuest({ live: 'yes' }), 'Invalid saved guest'],
  [withGuest({ grade: { exposure: 'much' } }), /grade/i],
  [withGuest({ lut: { size: 2 } }), /LUT/],
  [withGuest({ removal: { mode: 'magic' } }), /removal/i],
])('%j is refused', (section, sentence) => expect(() => validateGuestsSection(section)).toThrow(sentence));
