import { isByte } from '../check.ts';
import { asRecord, isRecord, type Loose } from '../record.ts';
import { Refusal } from '../refusal.ts';
import { isFixtureAttribute } from './attributes.ts';
import { validateDiscreteSlots } from './named-ranges.ts';
import { type FixtureProfile, profileHasAttribute } from './profiles.ts';
import { SLOTS, UNIVERSES } from './show.ts';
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
  isTextWithin,
  isUnitNumber,
  seenBefore,
} from './values.ts';

const isPresentation = (fader: unknown): boolean =>
  isRecord(fader) &&
  (fader.label === undefined || isLabel(fader.label, 80)) &&
  (fader.color === undefined || isHexColor(fader.color));

function* oneProfileFaults(profile: Loose, ids: Set<string>): Generator<string> {
  const { id, name, footprint, virtualIntensity, channels, fixedSlots = [], discreteSlots, faders = {} } = profile;
  const sound =
    isSafeId(id) &&
    isShowName(name) &&
    isIntegerInRange(footprint, 1, SLOTS) &&
    typeof virtualIntensity === 'boolean' &&
    isList(channels, 64) &&
    (channels.length > 0 || (isList(discreteSlots) && discreteSlots.length > 0)) &&
    isList(fixedSlots);
  if (!sound) return yield 'Invalid fixture profile';
  if (seenBefore(ids, id)) yield `Duplicate profile ${id}`;

  const isSlot = (slot: unknown): slot is number => isIntegerInRange(slot, 1, footprint);
  const taken = new Set<number>();
  const take = (...slots: readonly (number | undefined)[]): string[] =>
    slots.filter((slot) => slot !== undefined && seenBefore(taken, slot)).map(() => `Overlapping channels in ${id}`);

  const attributes = new Set<string>();
  for (const { attribute, coarse, fine, home, min = 0, max = 1 } of channels.map(asRecord)) {
    const usable =
      isFixtureAttribute(attribute) &&
      isSlot(coarse) &&
      (fine === undefined || isSlot(fine)) &&
      isUnitNumber(home) &&
      isUnitNumber(min) &&
      isNumberInRange(max, min, 1);
    if (!usable) {
      yield `Invalid channel in ${id}`;
      continue;
    }
    if (seenBefore(attributes, attribute)) yield `Duplicate attribute in ${id}`;
    yield* take(coarse, fine);
  }

  if (fixedSlots.length > 64) yield `Too many fixed slots in ${id}`;
  for (const { slot, value, note } of fixedSlots.map(asRecord)) {
    yield* isSlot(slot) && isByte(value) && isNote(note) ? take(slot) : [`Invalid fixed slot in ${id}`];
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
      if (!exists || !isPresentation(fader)) yield `Invalid fader presentation in ${id}`;
    }
  }

  if (virtualIntensity && attributes.has('intensity')) yield `Virtual and physical intensity conflict in ${id}`;
}

export function* profileFaults(profiles: readonly unknown[]): Generator<string> {
  const ids = new Set<string>();
  for (const profile of profiles) yield* oneProfileFaults(asRecord(profile), ids);
}

export function* fixtureFaults(fixtures: readonly unknown[], profiles: readonly FixtureProfile[]): Generator<string> {
  const ids = new Set<string>();
  /** The name of the fixture that holds each slot, universe after universe. */
  const holders = new Array<string | undefined>(UNIVERSES * SLOTS);
  for (const fixture of fixtures.map(asRecord)) {
    const { id, name, universe, address, groups = [], invertPan = false, invertTilt = false } = fixture;
    const sound =
      isSafeId(id) &&
      isShowName(name) &&
      isTextWithin(fixture.group, 160) &&
      isSafeId(fixture.profileId) &&
      isIntegerInRange(universe, 1, UNIVERSES) &&
      isIntegerInRange(address, 1, SLOTS) &&
      isUnitNumber(fixture.x) &&
      isUnitNumber(fixture.y) &&
      typeof invertPan === 'boolean' &&
      typeof invertTilt === 'boolean';
    if (!sound) {
      yield 'Invalid fixture patch';
      continue;
    }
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
