import { type FixtureWorksheet, newFixtureWorksheet, unknownRow, type WorksheetRow } from '../worksheet.ts';

/** Its rows are confirmed unless they say otherwise. */
export const worksheetOf = (...rows: readonly Partial<WorksheetRow>[]): FixtureWorksheet => ({
  ...newFixtureWorksheet('Par', rows.length),
  rows: rows.map((row) => ({ ...unknownRow, confirmed: true, ...row })),
});

export const dimmerNamed = (name: string): FixtureWorksheet => ({ ...worksheetOf({ function: 'intensity' }), name });
