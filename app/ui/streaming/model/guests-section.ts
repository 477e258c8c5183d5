import { isFlag, isText } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { validateBackgroundRemoval } from '../../video/model/background-removal.ts';
import { validateColorGrade } from '../../video/model/color-grade.ts';
import { validateLut } from '../../video/model/lut.ts';
import type { ColorSettings } from '../../video/model/treatment.ts';
import type { ConnectedGuest, GuestLayout } from './guests.ts';

/** What a snapshot holds of the guests. A guest's id lasts for one call. */
export type GuestsSection = {
  readonly layout: GuestLayout;
  readonly guests: readonly (ConnectedGuest & ColorSettings)[];
};

export const noGuestsSection: GuestsSection = { layout: 'grid', guests: [] };

export function validateGuestsSection(section: unknown): void {
  const { layout, guests } = asRecord(section);
  if ((layout !== 'grid' && layout !== 'strip') || !Array.isArray(guests)) throw new Refusal('Invalid guest snapshot');
  for (const { id, live, grade, lut, removal } of guests.map(asRecord)) {
    refuseUnless(isText(id) && isFlag(live), 'Invalid saved guest');
    if (grade) validateColorGrade(grade);
    if (lut) validateLut(lut);
    if (removal) validateBackgroundRemoval(removal);
  }
}
