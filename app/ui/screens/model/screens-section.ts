/*
 * Reads the Screens part of a snapshot or project file, and makes the one that a new project
 * starts with. Both ways end in the same section type, with a collection that has an active venue.
 * Reading takes an unknown value apart, refuses it if an essential part is wrong and repairs the
 * rest; a new project gets one preset venue whose id mustn't clash with saved work.
 */
import { isNumber, isOneOf, isText, readAs } from '../../../shared/check.ts';
import { sameContent } from '../../../shared/keep.ts';
import { asRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import {
  buildVenuePreset,
  type DefaultOutputs,
  detectVenuePreset,
  type PresetChoice,
  presetChoices,
} from './presets.ts';
import { type DisplayMode, displayModes } from './screen-display.ts';
import {
  activeVenue,
  collectionOf,
  isVenueLayoutCollection,
  type VenueLayout,
  type VenueLayoutCollection,
} from './venue.ts';

/** What snapshots and project files hold of the Screens workspace. */
export type ScreensSnapshotSection = {
  readonly collection: VenueLayoutCollection;
  readonly selectedId: string;
  readonly preset: PresetChoice;
  readonly displayMode: DisplayMode;
  readonly rehearsing: boolean;
  readonly rehearsalId: string;
  readonly timer: { readonly elapsedMilliseconds: number; readonly running: boolean };
};

/** Venues, mode and time must be right; what only tells how the view stood falls back. */
export function readScreensSection(value: unknown): ScreensSnapshotSection {
  // `venues` is what remains after the named members are taken out; only its `collection` is read,
  // so unknown members are dropped silently.
  const { selectedId, preset, displayMode, rehearsing, rehearsalId, timer, ...venues } = asRecord(value);
  const collection = readAs(isVenueLayoutCollection, venues.collection);
  const { elapsedMilliseconds, running } = asRecord(timer);
  if (!collection || !isOneOf(displayModes)(displayMode) || !isNumber(elapsedMilliseconds)) {
    throw new Refusal('Invalid Screens snapshot');
  }
  // Only a literal `true` counts as rehearsing or running. A negative time becomes 0, so -5 is
  // stored as 0. An unknown preset is worked out again from the active venue.
  return {
    collection,
    selectedId: isText(selectedId) ? selectedId : '',
    preset: isOneOf(presetChoices)(preset) ? preset : detectVenuePreset(activeVenue(collection)),
    displayMode,
    rehearsing: rehearsing === true,
    rehearsalId: isText(rehearsalId) ? rehearsalId : '',
    timer: { elapsedMilliseconds: Math.max(0, elapsedMilliseconds), running: running === true },
  };
}

/** It takes the place of an earlier project's new venue only if nobody has worked on that one. */
function newVenue(outputs: DefaultOutputs, saved: readonly VenueLayout[], count = 1): VenueLayout {
  // The ids run new-venue, new-venue-2, new-venue-3. A saved venue with the same id and the same
  // content as the fresh one doesn't block it, so untouched venues don't pile up. One that was
  // edited does, and the next number is tried.
  const id = count === 1 ? 'new-venue' : `new-venue-${count}`;
  const venue = buildVenuePreset('single', id, 'New venue', outputs.audience, outputs.stage);
  const isTaken = saved.some((other) => other.id === id && !sameContent(other, venue));
  return isTaken ? newVenue(outputs, saved, count + 1) : venue;
}

/** The screens of a new project. */
export function newProjectScreens(outputs: DefaultOutputs, saved: readonly VenueLayout[]): ScreensSnapshotSection {
  const venue = newVenue(outputs, saved);
  return {
    collection: collectionOf(venue),
    selectedId: venue.screens[0]?.id ?? '',
    preset: 'single',
    displayMode: 'virtual',
    rehearsing: false,
    rehearsalId: '',
    timer: { elapsedMilliseconds: 0, running: false },
  };
}
