import {
  growingAs,
  isAnything,
  isByte,
  isFlag,
  isListOf,
  isNumber,
  isOneOf,
  isRecordOf,
  isTextUpTo,
} from '../check.ts';
import { refuseUnless } from '../refusal.ts';
import { isIntegerInRange, isLabel, isList, isNote } from './values.ts';

export const rangeCategories = ['unknown', 'static', 'strobe', 'movement', 'reset'] as const;

/** A band of one slot's bytes, both ends included. */
export type NamedRange = {
  readonly min: number;
  readonly max: number;
  /** The byte that is sent to select the band. */
  readonly value: number;
  readonly label: string;
  readonly category: (typeof rangeCategories)[number];
  readonly evidence: string;
  readonly confirmed: boolean;
};

/** A slot whose byte selects one of some static choices: a colour wheel, a gobo. */
export type DiscreteSlot = {
  readonly slot: number;
  readonly label: string;
  /** Sent while no look chooses. */
  readonly home: number;
  readonly blackout: number;
  readonly note: string;
  readonly choices: readonly NamedRange[];
  /** Documented, and never sent: strobes, movements, resets. */
  readonly quarantinedRanges?: readonly NamedRange[];
};

export function isDiscreteChoiceValue(slot: DiscreteSlot, level: unknown): boolean {
  return slot.choices.some(({ value }) => value / 255 === level);
}

const isSafeToSend = ({ confirmed, category }: NamedRange): boolean => confirmed && category === 'static';

const isRange = isRecordOf<NamedRange>({
  min: isByte,
  max: isByte,
  value: isNumber,
  label: (label) => isLabel(label, 80),
  category: isOneOf(rangeCategories),
  evidence: isTextUpTo(500),
  confirmed: isFlag,
});
export const isNamedRanges = isListOf(isRange);

/** Its bytes and its ranges have sentences of their own. */
const isSlot = isRecordOf<DiscreteSlot>({
  slot: isNumber,
  label: (label) => isLabel(label, 80),
  home: isAnything,
  blackout: isAnything,
  note: isNote,
  choices: growingAs(isAnything, isNamedRanges),
  quarantinedRanges: growingAs(isAnything, isNamedRanges),
});
export const isDiscreteSlots = isListOf(isSlot);

function checkedRange(range: unknown): NamedRange {
  refuseUnless(
    isRange(range) && isIntegerInRange(range.value, range.min, range.max),
    'Invalid channel range, label, category or representative byte',
  );
  const { min, max, value, label, category, evidence, confirmed } = range;
  refuseUnless(
    !confirmed || (category !== 'unknown' && isNote(evidence)),
    'A confirmed range needs a known category and an evidence note',
  );
  return { min, max, value, label: label.trim(), category, evidence, confirmed };
}

export function validateNamedRanges(ranges: unknown): NamedRange[] {
  refuseUnless(isList(ranges, 32), 'Each channel supports at most 32 named ranges');
  const checked = ranges.map(checkedRange);
  refuseUnless(
    checked.toSorted((a, b) => a.min - b.min).every(({ min }, index, all) => min > (all[index - 1]?.max ?? -1)),
    'Channel ranges must not overlap (endpoints are inclusive)',
  );
  return checked;
}

function checkedSlot(entry: unknown, footprint: number): DiscreteSlot {
  refuseUnless(
    isSlot(entry) && isIntegerInRange(entry.slot, 1, footprint),
    'Invalid discrete slot, label or home/blackout evidence',
  );
  const { slot, label, note, home, blackout, ...ranges } = entry;
  const choices = validateNamedRanges(ranges.choices);
  refuseUnless(
    choices.length > 0 && choices.every(isSafeToSend),
    'Discrete choices require confirmed static ranges only; unknown, strobe, movement and reset remain blocked',
  );
  const quarantinedRanges = ranges.quarantinedRanges === undefined ? [] : validateNamedRanges(ranges.quarantinedRanges);
  refuseUnless(
    quarantinedRanges.every(({ confirmed, category }) => confirmed && category !== 'static'),
    'Quarantined ranges require confirmed strobe, movement or reset categories with evidence; unknown ranges remain blocked',
  );
  validateNamedRanges([...choices, ...quarantinedRanges]);
  const isChoice = (byte: unknown): byte is number => choices.some(({ value }) => value === byte);
  refuseUnless(
    isChoice(home) && isChoice(blackout),
    'Discrete home and blackout must each match a confirmed static representative byte',
  );
  const checked = { slot, label: label.trim(), home, blackout, note: note.trim(), choices };
  return quarantinedRanges.length > 0 ? { ...checked, quarantinedRanges } : checked;
}

export function validateDiscreteSlots(slots: unknown, footprint: number): DiscreteSlot[] {
  refuseUnless(isList(slots, 64), 'Invalid discrete slots / maximum 64');
  return slots.map((slot) => checkedSlot(slot, footprint));
}

/** The byte that previews one named choice. */
export function namedPreviewValue(ranges: unknown, index: number): number {
  const range = validateNamedRanges(ranges)[index];
  refuseUnless(range !== undefined, 'Choose a defined channel range');
  refuseUnless(
    isSafeToSend(range),
    'Named preview only accepts confirmed static ranges; no strobe, movement or reset shortcuts',
  );
  return range.value;
}
