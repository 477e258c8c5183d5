import { refuseUnless } from '../refusal.ts';
import { isFixtureAttribute } from './attributes.ts';
import type { DiscreteSlot } from './named-ranges.ts';
import { type FixtureProfile, needsVirtualIntensity, type ProfileChannel } from './profiles.ts';
import { newLightingShow } from './show.ts';
import { checkedShow } from './validate-show.ts';
import { isNote, seenBefore } from './values.ts';
import { type FixtureWorksheet, readFixtureWorksheet, type WorksheetRow } from './worksheet.ts';

type Slot = WorksheetRow & { readonly slot: number };

export const isSettledRow = (row: WorksheetRow): boolean => row.confirmed && row.function !== 'unknown';

/** In the order in which they are told. */
const rowRules: readonly (readonly [isSound: (row: WorksheetRow) => boolean, refusal: string])[] = [
  [
    (row) => !row.ranges?.length || row.function === 'unsupported',
    'Named ranges must use the selectable discrete function; continuous/fixed/fine rows cannot carry ranges',
  ],
  [isSettledRow, 'Confirm every channel, including unused slots, before creating a profile'],
  [
    (row) => row.function !== 'unsupported' || Boolean(row.ranges?.length),
    'Discrete channels need confirmed static ranges; keep this worksheet as a draft',
  ],
  [
    (row) => row.function !== 'unused' || row.home === 0,
    'Unused channels must be confirmed to use zero; fixed nonzero defaults are not supported',
  ],
  [
    (row) => row.function !== 'fixed' || isNote(row.notes),
    'Every fixed safe value needs a manual or observed evidence note',
  ],
];

function channelsOf(slots: readonly Slot[]): ProfileChannel[] {
  const fines = slots.filter((row) => row.function === 'fine');
  const named = new Set<number>();
  refuseUnless(
    fines.every(({ fineOf }) => isFixtureAttribute(slots[fineOf - 1]?.function) && !seenBefore(named, fineOf)),
    'Each fine channel must reference a distinct continuous coarse channel',
  );
  return slots.flatMap(({ function: attribute, slot: coarse, home }) => {
    if (!isFixtureAttribute(attribute)) return [];
    const fine = fines.find(({ fineOf }) => fineOf === coarse);
    return fine
      ? { attribute, coarse, fine: fine.slot, home: (home * 256 + fine.home) / 65_535 }
      : { attribute, coarse, home: home / 255 };
  });
}

/** A blackout that was never chosen is no choice's byte, and the show's check says so. */
function discreteSlotOf({ slot, label, home, blackout = Number.NaN, notes, ranges = [] }: Slot): DiscreteSlot {
  const quarantinedRanges = ranges.filter(({ category }) => category !== 'static');
  return {
    slot,
    label: label?.trim() || `Channel ${slot}`,
    home,
    blackout,
    note: notes.trim(),
    choices: ranges.filter(({ category }) => category === 'static'),
    ...(quarantinedRanges.length > 0 && { quarantinedRanges }),
  };
}

/** Only a worksheet of which every channel is known and confirmed becomes a profile. */
export function worksheetToProfile(worksheet: FixtureWorksheet, id: string): FixtureProfile {
  const { name, footprint, rows } = readFixtureWorksheet(worksheet);
  for (const [isSound, refusal] of rowRules) refuseUnless(rows.every(isSound), refusal);

  const slots = rows.map((row, index) => ({ ...row, slot: index + 1 }));
  const channels = channelsOf(slots);
  const fixedSlots = slots
    .filter((row) => row.function === 'fixed')
    .map(({ slot, home, notes }) => ({ slot, value: home, note: notes.trim() }));
  const discreteSlots = slots.filter((row) => row.function === 'unsupported').map(discreteSlotOf);
  const profile = {
    id,
    name,
    footprint,
    virtualIntensity: needsVirtualIntensity(channels),
    channels,
    ...(fixedSlots.length > 0 && { fixedSlots }),
    ...(discreteSlots.length > 0 && { discreteSlots }),
  };
  checkedShow({ ...newLightingShow(), profiles: [profile] });
  return profile;
}
