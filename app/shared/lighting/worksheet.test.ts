import { expect, test } from 'vitest';
import type { NamedRange } from './named-ranges.ts';
import { worksheetOf } from './testing/worksheets.ts';
import { newFixtureWorksheet, parseFixtureWorksheet, readFixtureWorksheet, type WorksheetRow } from './worksheet.ts';
import { worksheetToProfile } from './worksheet-profile.ts';

const open: NamedRange = {
  min: 0,
  max: 9,
  value: 4,
  label: 'Open',
  category: 'static',
  evidence: 'p. 4',
  confirmed: true,
};
const strobe: NamedRange = { ...open, min: 10, max: 99, value: 50, label: 'Strobe', category: 'strobe' };
const shutter = { function: 'unsupported', home: 4, blackout: 4, notes: 'p. 4', ranges: [open, strobe] } as const;

test('a worksheet comes back without foreign fields, up to exactly 64 KB', () => {
  const worksheet = { ...newFixtureWorksheet(), startAddress: 499 };
  const text = JSON.stringify({ owner: 'Ruth', ...worksheet }).padEnd(65_536);
  expect(parseFixtureWorksheet(text)).toEqual(worksheet);
  expect(() => parseFixtureWorksheet(`${text} `)).toThrow('Worksheet exceeds 64 KB');
});

test.each([
  [{ ...newFixtureWorksheet(), startAddress: 500 }, 'Invalid fixture worksheet'],
  [{ ...newFixtureWorksheet(), footprint: 13 }, 'Invalid fixture worksheet'],
  [worksheetOf({ fineOf: 2 }), 'Invalid worksheet channel'],
  [worksheetOf({ home: 1.5 }), 'Invalid worksheet channel'],
  [worksheetOf({ blackout: 256 }), 'Invalid worksheet blackout byte'],
  [worksheetOf({ ranges: [open, open] }), 'Channel ranges must not overlap'],
])('what is no worksheet is refused (%#)', (value, refusal) =>
  expect(() => readFixtureWorksheet(value)).toThrow(refusal),
);

test('every kind of row finds its place in the profile', () => {
  const worksheet = worksheetOf(
    { function: 'fine', fineOf: 2, home: 1 },
    { function: 'pan', home: 128 },
    { function: 'red', home: 51 },
    { function: 'unused' },
    { function: 'fixed', home: 255, notes: ' lamp on ' },
    shutter,
  );
  expect(worksheetToProfile(worksheet, 'par')).toEqual({
    id: 'par',
    name: 'Par',
    footprint: 6,
    virtualIntensity: true,
    channels: [
      { attribute: 'pan', coarse: 2, fine: 1, home: 32_769 / 65_535 },
      { attribute: 'red', coarse: 3, home: 0.2 },
    ],
    fixedSlots: [{ slot: 5, value: 255, note: 'lamp on' }],
    discreteSlots: [
      { slot: 6, label: 'Channel 6', home: 4, blackout: 4, note: 'p. 4', choices: [open], quarantinedRanges: [strobe] },
    ],
  });
});

test.each<[readonly Partial<WorksheetRow>[], string]>([
  [[{ function: 'red', confirmed: false }, { ranges: [open] }], 'Named ranges must use'],
  [[{ function: 'unknown' }], 'Confirm every channel'],
  [[{ function: 'red', confirmed: false }], 'Confirm every channel'],
  [[{ function: 'unsupported' }], 'Discrete channels need'],
  [[{ function: 'unused', home: 1 }], 'Unused channels must'],
  [[{ function: 'fixed', notes: 'ok ' }], 'Every fixed safe value'],
  [[{ function: 'fine' }], 'Each fine channel'],
  [[{ function: 'pan' }, { function: 'fine' }, { function: 'fine' }], 'Each fine channel'],
  [[{ function: 'red' }, { function: 'red' }], 'Duplicate attribute in par'],
  [[{ function: 'unused' }], 'Invalid fixture profile'],
  [[{ ...shutter, blackout: undefined }], 'Discrete home and blackout'],
  [[{ ...shutter, home: 50 }], 'Discrete home and blackout'],
])('%j stays a draft', (rows, refusal) =>
  expect(() => worksheetToProfile(worksheetOf(...rows), 'par')).toThrow(refusal),
);
