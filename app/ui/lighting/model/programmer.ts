import {
  colorAttributes,
  discreteAttribute,
  type FixtureAttribute,
  fixtureAttributes,
  isManualChannelAttribute,
} from '../../../shared/lighting/attributes.ts';
import type { CompanionStatus } from '../../../shared/lighting/companion-status.ts';
import type { LightingWorkspaceState } from '../../../shared/lighting/console-workspace.ts';
import { fixtureGroups, type PatchedLight, patchedLights } from '../../../shared/lighting/fixtures.ts';
import { resolveLooks } from '../../../shared/lighting/looks.ts';
import { type FaderPresentation, type FixtureProfile, profileHasAttribute } from '../../../shared/lighting/profiles.ts';
import type { LightingLook, LightingShow, PatchedFixture } from '../../../shared/lighting/show.ts';

/** In the show's order. */
export function lightsOf(show: LightingShow, ids: readonly string[]): readonly PatchedLight[] {
  const wanted = new Set(ids);
  return patchedLights(show).filter(({ fixture }) => wanted.has(fixture.id));
}

export const lightsWith = (lights: readonly PatchedLight[], attribute: FixtureAttribute): readonly PatchedLight[] =>
  lights.filter(({ profile }) => profileHasAttribute(profile, attribute));

/** One fader each. */
export function selectedAttributes(lights: readonly PatchedLight[]): readonly FixtureAttribute[] {
  const profiles = [...new Set(lights.map(({ profile }) => profile))];
  return fixtureAttributes.filter((attribute) => profiles.some((profile) => profileHasAttribute(profile, attribute)));
}

export function matchingFixtures({ fixtures }: LightingShow, query: string): readonly PatchedFixture[] {
  const wanted = query.toLowerCase();
  return fixtures.filter((fixture) =>
    [fixture.name, ...fixtureGroups(fixture)].join(' ').toLowerCase().includes(wanted),
  );
}

export const fixturesInGroups = ({ fixtures }: LightingShow, groups: readonly string[]): readonly string[] =>
  fixtures.filter((fixture) => fixtureGroups(fixture).some((group) => groups.includes(group))).map(({ id }) => id);

const manualChannelsOf = ({ channels }: FixtureProfile) =>
  channels.filter(({ attribute }) => isManualChannelAttribute(attribute));

export const hasManualChannels = ({ profiles }: LightingShow): boolean =>
  profiles.some((profile) => manualChannelsOf(profile).length > 0);

/** The highest address of a manual channel for a companion that names none. */
const FIRST_ADDRESS_LIMIT = 16;

/** Whether the show has manual channels that this companion can't send. */
export function manualPreviewOnly(show: LightingShow, status: CompanionStatus | undefined): boolean {
  if (!hasManualChannels(show)) return false;
  if (status?.manualChannelSupport !== true) return true;
  const limit = status.manualAddressLimit ?? FIRST_ADDRESS_LIMIT;
  return patchedLights(show).some(({ fixture, profile }) =>
    manualChannelsOf(profile).some(({ coarse }) => fixture.address + coarse - 1 > limit),
  );
}

/** What the stage shows before the masters: the programmer over the look that the engine last reported. */
export const stageLookOf = (
  show: LightingShow,
  played: LightingLook | undefined,
  programmer: LightingLook,
): LightingLook =>
  resolveLooks(show, [
    { id: 'playback', priority: 10, stamp: 0, look: played ?? {} },
    { id: 'programmer', priority: 100, stamp: 1, look: programmer },
  ]);

/** What a palette takes of the programmer. */
export function recordLook(show: LightingShow, workspace: LightingWorkspaceState): LightingLook {
  const { selected, programmer, mask, includeDiscrete } = workspace;
  const entries = lightsOf(show, selected).map(({ fixture, profile }) => {
    const choices = includeDiscrete ? (profile.discreteSlots ?? []).map(({ slot }) => discreteAttribute(slot)) : [];
    const recorded = new Set<string>([...mask, ...choices]);
    const levels = Object.entries(programmer[fixture.id] ?? {}).filter(([attribute]) => recorded.has(attribute));
    return [fixture.id, Object.fromEntries(levels)];
  });
  return Object.fromEntries(entries);
}

/** The look with the level on each of those lights that has the attribute. */
export function withLevel(
  look: LightingLook,
  lights: readonly PatchedLight[],
  attribute: FixtureAttribute,
  level: number,
): LightingLook {
  const changed = lightsWith(lights, attribute).map(({ fixture: { id } }) => [id, { ...look[id], [attribute]: level }]);
  return { ...look, ...Object.fromEntries(changed) };
}

const rgb = ['red', 'green', 'blue'] as const;
const otherEmitters = colorAttributes.filter((color) => !rgb.some((one) => one === color));

export const hasRgb = ({ profile }: PatchedLight): boolean => rgb.every((color) => profileHasAttribute(profile, color));

/** As it was picked: "#rrggbb". With its white on, a red light is pink. One that has white alone stays as it is. */
export function withColor(look: LightingLook, lights: readonly PatchedLight[], hex: string): LightingLook {
  const levelAt = (index: number) => Number.parseInt(hex.slice(1 + 2 * index, 3 + 2 * index), 16) / 255;
  const mixing = lights.filter(hasRgb);
  const pure = otherEmitters.reduce((one, color) => withLevel(one, mixing, color, 0), look);
  return rgb.reduce((one, color, index) => withLevel(one, lights, color, levelAt(index)), pure);
}

/** A light whose last level was taken back keeps an empty entry. */
export const heldLights = (programmer: LightingLook): number =>
  Object.values(programmer).filter((levels) => Object.keys(levels).length > 0).length;

/** Levels closer than this are one level to the hand. */
const SAME_LEVEL = 0.001;

/** Where a fader stands that moves all those lights: at the first one's level. */
export function faderLevel(look: LightingLook, lights: readonly PatchedLight[], attribute: FixtureAttribute) {
  const levels = lights.map(({ fixture }) => look[fixture.id]?.[attribute]);
  const level = levels.find((one) => one !== undefined) ?? 0;
  return { level, mixed: levels.some((one = 0) => Math.abs(one - level) > SAME_LEVEL) };
}

/** A whole percent of a head's way is two metres at the far end of a church. Two bytes can do better. */
export const aimsFinely = (lights: readonly PatchedLight[], attribute: FixtureAttribute): boolean =>
  (attribute === 'pan' || attribute === 'tilt') &&
  lights.some(({ profile: { channels } }) =>
    channels.some((channel) => channel.attribute === attribute && channel.fine !== undefined),
  );

/** The label and the colour on which the lights' profiles agree. */
export function commonPresentation(lights: readonly PatchedLight[], attribute: FixtureAttribute): FaderPresentation {
  const common = (part: keyof FaderPresentation) => {
    const [first, ...others] = new Set(lights.map(({ profile }) => profile.faders?.[attribute]?.[part]));
    return others.length === 0 ? first : undefined;
  };
  return { label: common('label'), color: common('color') };
}

/** A part of the change that is `undefined` is taken away. */
export function setFaderPresentation(
  show: LightingShow,
  profileIds: readonly string[],
  attribute: FixtureAttribute,
  change: FaderPresentation,
): LightingShow {
  const profiles = show.profiles.map((profile) => {
    if (!profileIds.includes(profile.id) || !profileHasAttribute(profile, attribute)) return profile;
    const { [attribute]: before, ...others } = profile.faders ?? {};
    const { label, color } = { ...before, ...change };
    const presentation = { ...(label && { label }), ...(color && { color }) };
    return { ...profile, faders: label || color ? { ...others, [attribute]: presentation } : others };
  });
  return { ...show, profiles };
}
