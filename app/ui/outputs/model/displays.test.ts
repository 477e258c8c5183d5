import { expect, test } from 'vitest';
import { defaultMainDisplay, displayIdFor, newIdsOf, withOwnNames } from './displays.ts';
import type { DetectedDisplay } from './output-channel.ts';
import { displayWithId } from './program-display.ts';

/** From the left to the right, as they stand on the desktop. */
const desktop = (...screens: readonly (readonly [label: string, width: number])[]): readonly DetectedDisplay[] => {
  let left = 0;
  return withOwnNames(
    [['Desk', 1920] as const, ...screens].map(([label, width]) => {
      left += width;
      return { ...defaultMainDisplay, label, left: left - width, width, isPrimary: left === width };
    }),
  );
};

test.each<[string, readonly DetectedDisplay[], readonly DetectedDisplay[], number]>([
  ['by its name', desktop(['Stage', 1280], ['Beamer', 1280]), desktop(['Beamer', 1280]), 1],
  ['by its size without names', desktop(['', 1024], ['', 1280]), desktop(['', 1280]), 1],
  [
    'by its size, where another changed places with it',
    desktop(['', 1024], ['', 1280]),
    desktop(['', 1280], ['', 1024]),
    1,
  ],
  ['not in another of the same kind that stays', desktop(['PJ', 1280], ['PJ', 1280]), desktop(['PJ', 1280]), -1],
  [
    'not in another name at its place',
    desktop(['Stage', 1280], ['Beamer', 1280]),
    desktop(['Stage', 1280], ['TV', 1280]),
    -1,
  ],
])('a display that was chosen is found %s', (_, before, displays, at) => {
  const chosen = displayIdFor(before[2] ?? defaultMainDisplay, 2);
  const known = newIdsOf([chosen], before, displays).get(chosen) ?? chosen;
  expect(displayWithId(displays, known)?.index ?? -1).toBe(at);
});
