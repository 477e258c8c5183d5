/*
 * Tests the venue checks, the edits, preset detection, screen readiness and the layout file
 * against one small hall. The fixtures at the top are shared by the tables below; edits return new
 * venues, so no test can spoil them for the next.
 */
import { describe, expect, test } from 'vitest';
import { OWN_PICTURE } from '../../outputs/model/channels.ts';
import { buildVenuePreset, detectVenuePreset } from './presets.ts';
import { screenReadiness, withOwnPicture } from './readiness.ts';
import { virtualDisplays } from './screen-display.ts';
import { collectionOf, defaultStageWidgets, isVenueLayoutCollection, validateVenueLayout } from './venue.ts';
import { addVenueScreen, editVenueScreen, removeVenueScreen } from './venue-edits.ts';
import { parseVenueLayoutFile, venueFileByteLimit, venueLayoutFileText } from './venue-file.ts';

/**
 * The preset gives three screens, `stage-1` being the third. That is why a screen added behind
 * them is reported as Screen 4.
 */
const hall = buildVenuePreset('2+1', 'hall', 'Hall', 'main', 'stage');
/**
 * Without width and height, both of which are optional. It stands in the tables as a valid screen
 * to which one change is made.
 */
const extra = { id: 'extra', name: 'Foyer', x: 0, y: 1, facing: 'stage', outputId: null, displayId: null } as const;
const assigned = editVenueScreen(hall, 'audience-1', { displayId: 'virtual-5' });
const widgets = (change: object) => ({ stageWidgets: { ...defaultStageWidgets, ...change } });
const invalid = ['Screen 4 has invalid settings'];

// Each change is laid over `extra`, which is then appended to the assigned hall. The first width
// is 1e-12 short of the least, well within the 1e-9 that the check forgives, while 0.15 is far
// outside it. The countdown of 86,401 is one second over the limit. The last row breaks two rules
// at once and must give both sentences, in that order.
test.each([
  ['a span a hair short', { width: 0.16 - 1e-12 }, []],
  ['a message of two lines', widgets({ message: 'Slower\nplease' }), []],
  ['too narrow', { width: 0.15 }, invalid],
  ['off the plan', { x: 1.01 }, invalid],
  ['a blank name', { name: '  ' }, invalid],
  ['an id that names a part of every record', { id: 'constructor' }, invalid],
  ['a member that nobody knows', { colour: 'red' }, invalid],
  ['a tab in the message', widgets({ message: 'a\tb' }), invalid],
  ['a countdown of more than a day', widgets({ countdownSeconds: 86_401 }), invalid],
  ['no countdown', widgets({ countdownSeconds: undefined }), invalid],
  [
    'the id and the display of another',
    { id: 'audience-1', displayId: 'virtual-5' },
    ['Screen 4 has a duplicate identity', 'Screen 4 shares a physical display; reassign it'],
  ],
])('a screen with %s', (_, change, problems) => {
  expect(validateVenueLayout({ ...assigned, screens: [...assigned.screens, { ...extra, ...change }] })).toEqual(
    problems,
  );
});

// Each row overrides one member of a valid collection. Thirteen venues are the hall and twelve
// copies with ids of their own, so the count alone is at fault.
test.each([
  ['no venues', { venues: [] }],
  ['an active venue that is not there', { activeId: 'chapel' }],
  ['one venue twice', { venues: [hall, hall] }],
  ['thirteen venues', { venues: [hall, ...Array.from({ length: 12 }, (_, n) => ({ ...hall, id: `v${n}` }))] }],
  ['a later version', { version: 2 }],
])('a collection with %s is none', (_, change) => {
  expect(isVenueLayoutCollection({ ...collectionOf(hall), ...change })).toBe(false);
});

/**
 * Exactly the 64 screens that are allowed, so that one more makes 65 and is refused as a whole,
 * without a sentence per screen.
 */
const full = { ...hall, screens: Array.from({ length: 64 }, (_, n) => ({ ...extra, id: `s${n}` })) };

// `toThrow` with a string looks for a part of the message, so a row may give just the beginning of
// a sentence. The third row fails because `extra` carries an id, which a patch may not change.
test.each([
  ['Screen layout is locked', () => editVenueScreen({ ...hall, locked: true }, 'stage-1', { x: 0 })],
  ['Screen is missing', () => removeVenueScreen(hall, 'nobody')],
  ['Invalid screen edit', () => editVenueScreen(hall, 'stage-1', extra)],
  ['Screen 3 shares a physical display', () => editVenueScreen(assigned, 'stage-1', { displayId: 'virtual-5' })],
  ['Invalid or unsupported venue layout', () => addVenueScreen(full, extra)],
  ['Keep at least one screen in the venue', () => removeVenueScreen({ ...hall, screens: [extra] }, 'extra')],
  ['Invalid venue preset settings', () => buildVenuePreset('single', 'hall', '', null, null)],
])('refused: %s', (sentence, edit) => expect(edit).toThrow(sentence));

// The first row shows that a new name, no output, a display and a width of 0.22 leave the preset
// recognisable. The others show that a shifted centre, another height or the other facing make it
// custom.
test.each([
  [{ name: 'Choir', outputId: null, displayId: 'virtual-1', width: 0.22 }, '2+1'],
  [{ x: 0.5002 }, 'custom'],
  [{ height: 0.35 }, 'custom'],
  [{ facing: 'audience' }, 'custom'],
] as const)('after %o the preset is %s', (patch, preset) => {
  expect(detectVenuePreset(editVenueScreen(hall, 'stage-1', patch))).toBe(preset);
});

// A null list means that displays were never looked for, which differs from a list that lacks the
// assigned one. Cutting the list to four takes away `virtual-5`.
test.each([
  ['ready-to-open', ['main'], virtualDisplays, []],
  ['not-checked', ['main'], null, ['Displays not checked; detection requires permission']],
  ['blocked', [], virtualDisplays, ['Assigned output feed is missing']],
  ['blocked', ['main'], virtualDisplays.slice(0, 4), ['Assigned display is missing; reconnect or reassign it']],
])('an assigned screen is %s', (status, outputs, displays, issues) => {
  const [first, second] = screenReadiness(assigned, outputs, displays);
  expect(first).toEqual({ screenId: 'audience-1', status, issues });
  // The second screen has no display. That makes it merely unassigned, unless the outputs are
  // missing too: then blocked wins.
  expect(second?.status).toBe(outputs.length > 0 ? 'unassigned' : 'blocked');
});

// The status becomes blocked in every row. What varies is the place of the new issue: before an
// open choice, but behind a reason that already blocked the screen.
test.each([
  ['first of a screen that seems ready', 'ready-to-open', [], [OWN_PICTURE]],
  ['before a choice that is still open', 'unassigned', ['Choose a display'], [OWN_PICTURE, 'Choose a display']],
  ['after what keeps the screen dark', 'blocked', ['Display gone'], ['Display gone', OWN_PICTURE]],
] as const)('a feed that keeps its own picture is told %s', (_, status, issues, told) => {
  const screen = { screenId: 'audience-1', status, issues };
  expect(withOwnPicture(screen)).toEqual({ ...screen, status: 'blocked', issues: told });
});

describe('a layout file', () => {
  const text = venueLayoutFileText(collectionOf({ ...assigned, name: 'Église' }));

  test('brings everything but the displays, up to its last allowed byte', () => {
    // `padEnd` counts characters, and the É in the name takes two bytes. Padding to one less than
    // the limit therefore gives exactly the limit in bytes, and one more space goes over it.
    // Trailing spaces are valid JSON.
    const longest = text.padEnd(venueFileByteLimit - 1);
    // The file was written from the assigned hall, yet the plain hall is expected, since reading
    // clears the displays.
    expect(parseVenueLayoutFile(longest)).toEqual(collectionOf({ ...hall, name: 'Église' }));
    expect(() => parseVenueLayoutFile(`${longest} `)).toThrow('Screen layout file is too large');
  });

  // The first text lacks its closing brace. In the second, `JSON.parse` makes `__proto__` an
  // ordinary member, which the exact record check must then refuse as unknown.
  test.each([
    [text.slice(0, -1), 'Screen layout file is not valid JSON'],
    [text.replace('"locked"', '"__proto__": 1, "locked"'), 'Screen layout file has invalid or unsupported settings'],
  ])('is refused when damaged (%#)', (damaged, sentence) => {
    expect(() => parseVenueLayoutFile(damaged)).toThrow(sentence);
  });
});
