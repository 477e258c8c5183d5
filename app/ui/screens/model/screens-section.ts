import { isNumber, isOneOf, isText } from '../../../shared/check.ts';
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
import { activeVenue, collectionOf, isVenueLayoutCollection, type VenueLayoutCollection } from './venue.ts';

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
  const { collection, selectedId, preset, displayMode, rehearsing, rehearsalId, timer } = asRecord(value);
  const { elapsedMilliseconds, running } = asRecord(timer);
  if (!isVenueLayoutCollection(collection) || !isOneOf(displayModes)(displayMode) || !isNumber(elapsedMilliseconds)) {
    throw new Refusal('Invalid Screens snapshot');
  }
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

/** The screens of a new project. */
export function newProjectScreens({ audience, stage }: DefaultOutputs): ScreensSnapshotSection {
  const venue = buildVenuePreset('single', 'new-venue', 'New venue', audience, stage);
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
