/*
 * Defines venues, their screens and the collection that holds them, with the checks that let
 * unknown data in as these types. The checks build on each other: text and number rules make up a
 * screen, `validateVenueLayout` goes through the screens of a venue, and the collection check
 * requires sound venues with distinct ids and an active one among them. Code further on, such as
 * `activeVenue`, relies on a collection having passed.
 */
import {
  type Check,
  growingAs,
  isAnyList,
  isExactRecordOf,
  isFlag,
  isListOf,
  isNullOr,
  isOneOf,
  isOptional,
  isWholeWithin,
  isWithin,
} from '../../../shared/check.ts';

/** What a screen that faces the stage shows besides its feed. */
export type StageWidgets = {
  readonly clock: boolean;
  readonly countdown: boolean;
  readonly currentNext: boolean;
  readonly message: string;
  readonly countdownSeconds: number;
};

export const facings = ['audience', 'stage'] as const;
export type Facing = (typeof facings)[number];

/** A screen on the plan of a room. Places and spans are fractions of the plan. */
export type VenueScreen = {
  readonly id: string;
  readonly name: string;
  /** Its centre, across and down. */
  readonly x: number;
  readonly y: number;
  readonly width?: number;
  readonly height?: number;
  readonly facing: Facing;
  /**
   * Null means that no output is assigned, and likewise no display in the next field.
   */
  readonly outputId: string | null;
  readonly displayId: string | null;
  readonly stageWidgets?: StageWidgets;
};

export type VenueLayout = {
  readonly version: 1;
  readonly id: string;
  readonly name: string;
  readonly locked: boolean;
  readonly screens: readonly VenueScreen[];
};

/** All venues of an account, as they are stored and exported. */
export type VenueLayoutCollection = {
  readonly version: 1;
  readonly activeId: string;
  readonly venues: readonly VenueLayout[];
};

export const MOST_VENUES = 12;
export const MOST_SCREENS = 64;
export const LONGEST_NAME = 100;
export const LONGEST_MESSAGE = 200;
export const LONGEST_COUNTDOWN = 86_400;
export const LEAST_WIDTH = 0.16;
export const LEAST_HEIGHT = 0.24;

export const defaultStageWidgets: StageWidgets = {
  clock: true,
  countdown: true,
  currentNext: true,
  message: '',
  countdownSeconds: 300,
};

/**
 * Takes out the characters below the space and the delete character (0x7F), and keeps everything
 * from 0x80 up. Line breaks and tabs go as well: a tab between a and b leaves "ab". The pattern
 * works on UTF-16 units, so both halves of an emoji survive.
 */
export const withoutControls = (text: string): string => text.replace(/[^ -~\x80-\uffff]/g, '');

/**
 * The text must already be free of controls: it is refused, not cleaned. The length is counted in
 * UTF-16 units, so an emoji may take two.
 */
const isLineUpTo = (value: unknown, longest: number): value is string =>
  typeof value === 'string' && value.length <= longest && withoutControls(value) === value;

/**
 * The listed names exist on ordinary objects or change their prototype, so an id like that could
 * go wrong as a key of a record.
 */
export const isVenueId: Check<string> = (value): value is string =>
  isLineUpTo(value, 256) && !['', '__proto__', 'constructor', 'prototype'].includes(value);

/**
 * A name of blanks alone is refused, but blanks around a real name are left in place.
 */
export const isVenueName: Check<string> = (value): value is string =>
  isLineUpTo(value, LONGEST_NAME) && value.trim() !== '';

export const areDistinct = (values: readonly unknown[]): boolean => new Set(values).size === values.length;

const isUnitNumber = isWithin(0, 1);
/** A span is the difference of two edges, and may come out a hair short. */
const isScreenSpan = (least: number) => isOptional(isWithin(least - 1e-9, 1));

export const isValidStageWidgets = isExactRecordOf<StageWidgets>({
  clock: isFlag,
  countdown: isFlag,
  currentNext: isFlag,
  // Line breaks are the one control allowed here. Each is swapped for a space just for the test,
  // which keeps the length the same, so a break counts towards the 200. The type is tested first
  // because `replaceAll` needs a string.
  message: (value): value is string =>
    typeof value === 'string' && isLineUpTo(value.replaceAll('\n', ' '), LONGEST_MESSAGE),
  countdownSeconds: isWholeWithin(0, LONGEST_COUNTDOWN),
});

const isVenueScreen = isExactRecordOf<VenueScreen>({
  id: isVenueId,
  name: isVenueName,
  x: isUnitNumber,
  y: isUnitNumber,
  width: isScreenSpan(LEAST_WIDTH),
  height: isScreenSpan(LEAST_HEIGHT),
  facing: isOneOf(facings),
  outputId: isNullOr(isVenueId),
  displayId: isNullOr(isVenueId),
  stageWidgets: isOptional(isValidStageWidgets),
});

/** Its screens have sentences of their own. */
const isVenueFrame = isExactRecordOf<VenueLayout>({
  version: isOneOf([1]),
  id: isVenueId,
  name: isVenueName,
  locked: isFlag,
  screens: growingAs(isAnyList, isListOf(isVenueScreen)),
});

/** What is wrong with a venue, a sentence each. */
export function validateVenueLayout(venue: unknown): readonly string[] {
  // If the frame is wrong or there are more than 64 screens, one general sentence is the whole
  // answer and no screen is looked at.
  if (!isVenueFrame(venue) || venue.screens.length > MOST_SCREENS) return ['Invalid or unsupported venue layout'];
  const [ids, displays] = [new Set<string>(), new Set<string>()];
  const problems: string[] = [];
  for (const [index, screen] of venue.screens.entries()) {
    const report = (problem: string) => problems.push(`Screen ${index + 1} ${problem}`);
    // A broken screen is reported once and skipped, so its id and display aren't remembered and
    // can't raise a duplicate against a later screen.
    if (!isVenueScreen(screen)) {
      report('has invalid settings');
      continue;
    }
    // The later screen gets the blame. If screens 1 and 4 share an id, only Screen 4 is named.
    if (ids.has(screen.id)) report('has a duplicate identity');
    ids.add(screen.id);
    // Any number of screens may be without a display, so null must not reach the set.
    if (screen.displayId === null) continue;
    if (displays.has(screen.displayId)) report('shares a physical display; reassign it');
    displays.add(screen.displayId);
  }
  return problems;
}

export const isVenueLayout = growingAs(
  (value): value is VenueLayout => validateVenueLayout(value).length === 0,
  isVenueFrame,
);

const isCollectionFrame = isExactRecordOf<VenueLayoutCollection>({
  version: isOneOf([1]),
  activeId: isVenueId,
  venues: isListOf(isVenueLayout),
});

export const isVenueLayoutCollection = growingAs((value): value is VenueLayoutCollection => {
  if (!isCollectionFrame(value) || value.venues.length > MOST_VENUES) return false;
  const ids = value.venues.map(({ id }) => id);
  // The active id has to be among the venues, which also rules out an empty collection.
  return areDistinct(ids) && ids.includes(value.activeId);
}, isCollectionFrame);

export function activeVenue({ venues, activeId }: VenueLayoutCollection): VenueLayout {
  const venue = venues.find(({ id }) => id === activeId);
  // A plain `Error` instead of a `Refusal`: a checked collection can't get here, so this is a
  // mistake in the program and not in the operator's input.
  if (!venue) throw new Error('A collection was let in without its active venue');
  return venue;
}

export const collectionOf = (venue: VenueLayout): VenueLayoutCollection => ({
  version: 1,
  activeId: venue.id,
  venues: [venue],
});
