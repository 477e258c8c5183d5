import {
  growingAs,
  isAnyList,
  isAnything,
  isByte,
  isFlag,
  isListOf,
  isNumber,
  isOptional,
  isRecordOf,
  isRecordWithEach,
  isTextUpTo,
  isWholeWithin,
} from '../check.ts';
import { isRecord } from '../record.ts';
import { Refusal } from '../refusal.ts';
import { isFixtureAttribute } from './attributes.ts';
import { isDiscreteSlots, validateDiscreteSlots } from './named-ranges.ts';
import {
  type FaderPresentation,
  type FixedSlot,
  type FixtureProfile,
  MOST_FIXED_SLOTS,
  type ProfileChannel,
  profileHasAttribute,
} from './profiles.ts';
import { type PatchedFixture, SLOTS, UNIVERSES } from './show.ts';
import { isValidStagePlacement } from './stage-placement.ts';
import {
  isHexColor,
  isIntegerInRange,
  isLabel,
  isList,
  isNote,
  isNumberInRange,
  isSafeId,
  isShowName,
  isUnitNumber,
  seenBefore,
} from './values.ts';

const isChannel = isRecordOf<ProfileChannel>({
  attribute: isFixtureAttribute,
  coarse: isNumber,
  fine: isOptional(isNumber),
  home: isUnitNumber,
  min: isOptional(isUnitNumber),
  max: isOptional(isNumber),
});

const isFixedSlot = isRecordOf<FixedSlot>({ slot: isNumber, value: isByte, note: isNote });

const isPresentation = isRecordOf<FaderPresentation>({
  label: isOptional((label) => isLabel(label, 80)),
  color: isOptional(isHexColor),
});

/** Its channels, its slots and its faders have sentences of their own. */
const isProfile = isRecordOf<FixtureProfile>({
  id: isSafeId,
  name: isShowName,
  footprint: isWholeWithin(1, SLOTS),
  virtualIntensity: isFlag,
  faders: growingAs(isAnything, isRecordWithEach(isPresentation)),
  channels: growingAs(isAnyList, isListOf(isChannel)),
  fixedSlots: isOptional(growingAs(isAnyList, isListOf(isFixedSlot))),
  discreteSlots: growingAs(isAnything, isDiscreteSlots),
});
export const isProfiles = isListOf(isProfile);

/** Its place in the room and its groups have sentences of their own. */
const isFixture = isRecordOf<PatchedFixture>({
  id: isSafeId,
  name: isShowName,
  group: isTextUpTo(160),
  groups: isAnything,
  profileId: isSafeId,
  universe: isWholeWithin(1, UNIVERSES),
  address: isWholeWithin(1, SLOTS),
  x: isUnitNumber,
  y: isUnitNumber,
  stagePlacement: growingAs(isAnything, isValidStagePlacement),
  invertPan: isOptional(isFlag),
  invertTilt: isOptional(isFlag),
  groupIntensityAttribute: isAnything,
});
export const isFixtures = isListOf(isFixture);

function* oneProfileFaults(profile: unknown, ids: Set<string>): Generator<string> {
  if (!isProfile(profile) || profile.channels.length > 64) return yield 'Invalid fixture profile';
  const { id, footprint, virtualIntensity, channels, fixedSlots = [], discreteSlots, faders = {} } = profile;
  if (channels.length === 0 && !(isList(discreteSlots) && discreteSlots.length > 0)) {
    return yield 'Invalid fixture profile';
  }
  if (seenBefore(ids, id)) yield `Duplicate profile ${id}`;

  const isSlot = (slot: unknown): slot is number => isIntegerInRange(slot, 1, footprint);
  const taken = new Set<number>();
  const take = (...slots: readonly (number | undefined)[]): string[] =>
    slots.filter((slot) => slot !== undefined && seenBefore(taken, slot)).map(() => `Overlapping channels in ${id}`);

  const attributes = new Set<string>();
  for (const channel of channels) {
    const usable =
      isChannel(channel) &&
      isSlot(channel.coarse) &&
      (channel.fine === undefined || isSlot(channel.fine)) &&
      isNumberInRange(channel.max ?? 1, channel.min ?? 0, 1);
    if (!usable) {
      yield `Invalid channel in ${id}`;
      continue;
    }
    const { attribute, coarse, fine } = channel;
    if (seenBefore(attributes, attribute)) yield `Duplicate attribute in ${id}`;
    yield* take(coarse, fine);
  }

  if (fixedSlots.length > MOST_FIXED_SLOTS) yield `Too many fixed slots in ${id}`;
  for (const fixed of fixedSlots) {
    yield* isFixedSlot(fixed) && isSlot(fixed.slot) ? take(fixed.slot) : [`Invalid fixed slot in ${id}`];
  }

  try {
    if (discreteSlots !== undefined) {
      yield* take(...validateDiscreteSlots(discreteSlots, footprint).map(({ slot }) => slot));
    }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    yield error.message;
  }

  if (!isRecord(faders) || Object.keys(faders).length > 65) yield `Invalid fader presentation in ${id}`;
  else {
    for (const [attribute, fader] of Object.entries(faders)) {
      const exists = attributes.has(attribute) || (attribute === 'intensity' && virtualIntensity);
      if (!exists || !isRecord(fader) || !isPresentation(fader)) yield `Invalid fader presentation in ${id}`;
    }
  }

  if (virtualIntensity && attributes.has('intensity')) yield `Virtual and physical intensity conflict in ${id}`;
}

export function* profileFaults(profiles: readonly unknown[]): Generator<string> {
  const ids = new Set<string>();
  for (const profile of profiles) yield* oneProfileFaults(profile, ids);
}

export function* fixtureFaults(fixtures: readonly unknown[], profiles: readonly FixtureProfile[]): Generator<string> {
  const ids = new Set<string>();
  /** The name of the fixture that holds each slot, universe after universe. */
  const holders = new Array<string | undefined>(UNIVERSES * SLOTS);
  for (const fixture of fixtures) {
    if (!isFixture(fixture)) {
      yield 'Invalid fixture patch';
      continue;
    }
    const { id, name, universe, address, groups = [] } = fixture;
    if (fixture.stagePlacement !== undefined && !isValidStagePlacement(fixture.stagePlacement)) {
      yield 'Invalid 3D fixture position or aim';
    }
    if (!isList(groups) || !groups.every((group) => isLabel(group, 160))) yield 'Invalid fixture groups';
    if (seenBefore(ids, id)) yield `Duplicate fixture ${id}`;

    const profile = profiles.find((known) => known.id === fixture.profileId);
    if (!profile) {
      yield `Missing profile for ${name}`;
      continue;
    }
    const dimmer = fixture.groupIntensityAttribute;
    if (dimmer !== undefined && !profileHasAttribute(profile, dimmer)) yield `Invalid group dimmer channel for ${name}`;
    const last = address + profile.footprint - 1;
    if (last > SLOTS) {
      yield `${name} exceeds slot 512`;
      continue;
    }
    for (let slot = address; slot <= last; slot++) {
      const place = (universe - 1) * SLOTS + slot - 1;
      if (holders[place] !== undefined) yield `${name} overlaps ${holders[place]} at ${universe}:${slot}`;
      holders[place] = name;
    }
  }
}
