import {
  growingAs,
  isAnyList,
  isAnything,
  isByte,
  isFlag,
  isListOf,
  isNumber,
  isOneOf,
  isRecordOf,
  isTextUpTo,
} from '../check.ts';
import { parseJson } from '../parse-json.ts';
import { refuseUnless } from '../refusal.ts';
import { renewed } from '../renewal.ts';
import { type FixtureAttribute, isFixtureAttribute } from './attributes.ts';
import { isNamedRanges, type NamedRange, validateNamedRanges } from './named-ranges.ts';
import { SLOTS } from './show.ts';
import { isIntegerInRange, isLabel, isTextWithin } from './values.ts';

/** `fine` is the low byte of another row, `fixed` always sends its home, and `unsupported` is a slot of named choices. */
const slotFunctions = ['unknown', 'unused', 'fine', 'fixed', 'unsupported'] as const;
const isSlotFunction = isOneOf(slotFunctions);

export type WorksheetFunction = FixtureAttribute | (typeof slotFunctions)[number];

export const isWorksheetFunction = (value: unknown): value is WorksheetFunction =>
  isFixtureAttribute(value) || isSlotFunction(value);

export type WorksheetRow = {
  readonly function: WorksheetFunction;
  /** For a fine row: the channel of its coarse one, counted from 1. */
  readonly fineOf: number;
  readonly home: number;
  readonly confirmed: boolean;
  readonly notes: string;
  readonly label?: string;
  readonly ranges?: readonly NamedRange[];
  /** For named choices: the byte that means dark. */
  readonly blackout?: number;
};

/** What is known so far of one mode of one light. Every edit makes a new one, by which previews and tests end. */
export type FixtureWorksheet = {
  readonly version: 1;
  readonly name: string;
  readonly footprint: number;
  /** Of the operator's own light, for previews and tests. No profile gets it. */
  readonly startAddress: number;
  /** Where the knowledge comes from. */
  readonly source: string;
  readonly rows: readonly WorksheetRow[];
};

/** In characters of its JSON text. */
export const LARGEST_WORKSHEET = 65_536;
export const WORKSHEET_TOO_LARGE = 'Worksheet exceeds 64 KB';
export const MOST_WORKSHEET_CHANNELS = 64;

export const isWorksheetFootprint = (value: unknown): value is number =>
  isIntegerInRange(value, 1, MOST_WORKSHEET_CHANNELS);

export const unknownRow: WorksheetRow = { function: 'unknown', fineOf: 1, home: 0, confirmed: false, notes: '' };

const EXAMPLE_NAME = 'MJ-MH-019';
const EXAMPLE_SOURCE =
  'Owner label: MJ-MH-019, approximately 7x8W. Listing: 9/14 channel modes. Controller video: movement and colors observed; channel assignments unverified.';

export function newFixtureWorksheet(name = EXAMPLE_NAME, channels = 14): FixtureWorksheet {
  refuseUnless(isWorksheetFootprint(channels), 'Worksheet supports 1-64 channels');
  return {
    version: 1,
    name,
    footprint: channels,
    startAddress: 145,
    source: name === EXAMPLE_NAME ? EXAMPLE_SOURCE : '',
    rows: Array.from({ length: channels }, () => unknownRow),
  };
}

/** Its label, its ranges and its blackout have sentences of their own. */
const isRow = isRecordOf<WorksheetRow>({
  function: isWorksheetFunction,
  fineOf: isNumber,
  home: isByte,
  confirmed: isFlag,
  notes: isTextUpTo(500),
  label: isAnything,
  ranges: growingAs(isAnything, isNamedRanges),
  blackout: isAnything,
});

const isWorksheetFrame = isRecordOf<FixtureWorksheet>({
  version: isOneOf([1]),
  name: (name) => isLabel(name, 160),
  footprint: isWorksheetFootprint,
  startAddress: isNumber,
  source: isTextUpTo(2000),
  rows: growingAs(isAnyList, isListOf(isRow)),
});

function checkedRow(row: unknown, footprint: number): WorksheetRow {
  refuseUnless(isRow(row) && isIntegerInRange(row.fineOf, 1, footprint), 'Invalid worksheet channel');
  const { function: purpose, fineOf, home, confirmed, notes, label, ranges, blackout } = row;
  refuseUnless(label === undefined || isTextWithin(label, 80), 'Invalid worksheet channel label');
  refuseUnless(blackout === undefined || isByte(blackout), 'Invalid worksheet blackout byte');
  return {
    function: purpose,
    fineOf,
    home,
    confirmed,
    notes,
    ...(label !== undefined && { label }),
    ...(ranges !== undefined && { ranges: validateNamedRanges(ranges) }),
    ...(blackout !== undefined && { blackout }),
  };
}

/** The door for every worksheet from outside. It keeps only the known fields, in their order. */
export function parseFixtureWorksheet(text: string): FixtureWorksheet {
  refuseUnless(text.length <= LARGEST_WORKSHEET, WORKSHEET_TOO_LARGE);
  const worksheet = renewed(isWorksheetFrame, parseJson(text));
  refuseUnless(
    isWorksheetFrame(worksheet) &&
      isIntegerInRange(worksheet.startAddress, 1, SLOTS + 1 - worksheet.footprint) &&
      worksheet.rows.length === worksheet.footprint,
    'Invalid fixture worksheet',
  );
  const { version, name, footprint, startAddress, source, rows } = worksheet;
  return { version, name, footprint, startAddress, source, rows: rows.map((row) => checkedRow(row, footprint)) };
}

/** The same door for a value: an edited worksheet holds its numbers as they were typed. */
export const readFixtureWorksheet = (value: unknown): FixtureWorksheet =>
  parseFixtureWorksheet(JSON.stringify(value ?? null));

export type WorksheetPreviewFrame = {
  readonly address: number;
  readonly value: number;
  /** One for each channel. */
  readonly bytes: readonly number[];
};

/** What the light would get with one channel away from its home. */
export function simulateWorksheetByte(draft: FixtureWorksheet, channel: number, value: number): WorksheetPreviewFrame {
  const { footprint, startAddress, rows } = readFixtureWorksheet(draft);
  refuseUnless(isIntegerInRange(channel, 1, footprint) && isByte(value), 'Invalid simulation channel/value');
  return { address: startAddress + channel - 1, value, bytes: rows.map(({ home }) => home).with(channel - 1, value) };
}
