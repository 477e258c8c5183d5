import {
  growingAs,
  isAnyList,
  isAnything,
  isFlag,
  isListOf,
  isOneOf,
  isRecordOf,
  isText,
} from '../../../shared/check.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { isBackgroundRemoval, validateBackgroundRemoval } from '../../video/model/background-removal.ts';
import { isGradeFrame, validateColorGrade } from '../../video/model/color-grade.ts';
import { isLut, validateLut } from '../../video/model/lut.ts';
import type { ColorSettings } from '../../video/model/treatment.ts';
import type { ConnectedGuest, GuestLayout } from './guests.ts';

/** What a snapshot holds of the guests. A guest's id lasts for one call. */
export type GuestsSection = {
  readonly layout: GuestLayout;
  readonly guests: readonly (ConnectedGuest & ColorSettings)[];
};

export const noGuestsSection: GuestsSection = { layout: 'grid', guests: [] };

/** Their colours have sentences of their own. */
const isGuest = isRecordOf<GuestsSection['guests'][number]>({
  id: isText,
  name: isAnything,
  live: isFlag,
  grade: growingAs(isAnything, isGradeFrame),
  lut: growingAs(isAnything, isLut),
  removal: growingAs(isAnything, isBackgroundRemoval),
});

export const isGuestsFrame = isRecordOf<GuestsSection>({
  layout: isOneOf(['grid', 'strip']),
  guests: growingAs(isAnyList, isListOf(isGuest)),
});

export function validateGuestsSection(section: unknown): void {
  refuseUnless(isGuestsFrame(section), 'Invalid guest snapshot');
  for (const guest of section.guests) {
    refuseUnless(isGuest(guest), 'Invalid saved guest');
    const { grade, lut, removal } = guest;
    if (grade) validateColorGrade(grade);
    if (lut) validateLut(lut);
    if (removal) validateBackgroundRemoval(removal);
  }
}
