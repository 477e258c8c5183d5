/*
 * Writes a venue collection as JSON text and reads it back. Both directions apply the same
 * collection check and the same byte limit, so a file written here is never too large to be read
 * again. Any failure is a `Refusal` with a sentence for the operator.
 */
import { readAs } from '../../../shared/check.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { utf8Length } from '../../../shared/utf8-length.ts';
import { isVenueLayoutCollection, type VenueLayoutCollection } from './venue.ts';

export const VENUE_FILE_NAME = 'corvellan-screen-layouts.json';
export const venueFileByteLimit = 262_144;

/**
 * Exactly the limit still passes; one byte more is refused.
 */
export function checkVenueFileSize(bytes: number): void {
  if (bytes > venueFileByteLimit) throw new Refusal('Screen layout file is too large');
}

export function venueLayoutFileText(collection: VenueLayoutCollection): string {
  if (!isVenueLayoutCollection(collection)) throw new Refusal('Screen layouts are invalid; export refused');
  const text = JSON.stringify(collection, null, 2);
  // The size is counted in UTF-8 bytes, not in characters: an É counts as two.
  checkVenueFileSize(utf8Length(text));
  return text;
}

/** Displays belong to the computer that wrote the file: they are left behind. */
export function parseVenueLayoutFile(text: string): VenueLayoutCollection {
  // The size is tested before parsing, so an oversized text is turned away without the work of
  // reading it.
  checkVenueFileSize(utf8Length(text));
  let written: unknown;
  try {
    written = JSON.parse(text);
  } catch {
    throw new Refusal('Screen layout file is not valid JSON');
  }
  const value = readAs(isVenueLayoutCollection, written);
  if (!value) throw new Refusal('Screen layout file has invalid or unsupported settings');
  const venues = value.venues.map((venue) => ({
    ...venue,
    screens: venue.screens.map((screen) => ({ ...screen, displayId: null })),
  }));
  return { ...value, venues };
}
