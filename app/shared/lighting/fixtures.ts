import { Refusal, refuseUnless } from '../refusal.ts';
import { type FixtureProfile, hasNamedChoices, profileHasAttribute } from './profiles.ts';
import { type PatchedFixture, type ShowPatch, SLOTS } from './show.ts';

export type PatchedLight = { readonly fixture: PatchedFixture; readonly profile: FixtureProfile };

/** Each fixture with its profile, in the show's order. */
export function patchedLights(show: ShowPatch): PatchedLight[] {
  const profiles = new Map(show.profiles.map((profile) => [profile.id, profile]));
  return show.fixtures.flatMap((fixture) => {
    const profile = profiles.get(fixture.profileId);
    return profile ? [{ fixture, profile }] : [];
  });
}

export function profilesByFixture(show: ShowPatch): ReadonlyMap<unknown, FixtureProfile> {
  return new Map(patchedLights(show).map(({ fixture, profile }) => [fixture.id, profile]));
}

export function fixtureHasAttribute(show: ShowPatch, fixtureId: string, attribute: string): boolean {
  const fixture = show.fixtures.find(({ id }) => id === fixtureId);
  const profile = show.profiles.find(({ id }) => id === fixture?.profileId);
  return profile !== undefined && profileHasAttribute(profile, attribute);
}

/** By the id that the console gives: people call theirs "light-bar". */
const cameWithLights = ({ id }: FixtureProfile): boolean => /^light-[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(id);

/**
 * With these profiles too. Those that the console made along with lights go when their last light has gone, or a show
 * would fill up with them; what came from a file or a worksheet waits for its next light.
 */
export function withProfiles<Show extends ShowPatch>(show: Show, added: readonly FixtureProfile[] = []): Show {
  const used = new Set(show.fixtures.map(({ profileId }) => profileId));
  const kept = show.profiles.filter((profile) => used.has(profile.id) || !cameWithLights(profile));
  return { ...show, profiles: [...kept, ...added] };
}

/** A fixture without any group belongs to the one whose name is empty. */
export function fixtureGroups(fixture: Pick<PatchedFixture, 'group' | 'groups'>): string[] {
  const names = [...new Set([fixture.group, ...(fixture.groups ?? [])])].filter(Boolean);
  return names.length > 0 ? names : [''];
}

/** Every group of the show, as first met. */
export function showGroups(show: Pick<ShowPatch, 'fixtures'>): string[] {
  return [...new Set(show.fixtures.flatMap(fixtureGroups))];
}

/** By group name. Read it with `groupLevel`: an operator may call a group "constructor". */
export type GroupLevels = Readonly<Record<string, number>>;

export function groupLevel(levels: GroupLevels, group: string): number {
  return (Object.hasOwn(levels, group) ? levels[group] : undefined) ?? 1;
}

export function fixtureGroupLevel(fixture: Pick<PatchedFixture, 'group' | 'groups'>, levels: GroupLevels): number {
  return Math.min(1, ...fixtureGroups(fixture).map((group) => groupLevel(levels, group)));
}

/** The patched lights with named choices. With one of them, the show is played in simulation only. */
export function lightsWithNamedChoices(show: ShowPatch): readonly PatchedFixture[] {
  return patchedLights(show)
    .filter(({ profile }) => hasNamedChoices(profile))
    .map(({ fixture }) => fixture);
}

export function findFreeDmxAddress(show: ShowPatch, profileId: string, universe: number): number {
  const footprint = show.profiles.find(({ id }) => id === profileId)?.footprint;
  refuseUnless(footprint !== undefined, 'Missing profile');
  const neighbours = patchedLights(show)
    .filter(({ fixture }) => fixture.universe === universe)
    .sort((a, b) => a.fixture.address - b.fixture.address);
  let start = 1;
  for (const { fixture, profile } of neighbours) {
    if (start + footprint <= fixture.address) break;
    start = Math.max(start, fixture.address + profile.footprint);
  }
  if (start + footprint - 1 > SLOTS) throw new Refusal('No contiguous patch space in this universe');
  return start;
}
