import { sameContent } from '../../../shared/keep.ts';
import type { FixtureProfile } from '../../../shared/lighting/profiles.ts';

/** Whatever their ids. */
export const isSameProfile = (one: FixtureProfile, other: FixtureProfile): boolean =>
  sameContent({ ...one, id: '' }, { ...other, id: '' });

const LONGEST_ID = 80;

export function freeProfileId(profiles: readonly FixtureProfile[], wanted: string): string {
  const taken = new Set(profiles.map(({ id }) => id));
  let id = wanted;
  for (let number = 2; taken.has(id); number++) {
    const ending = `-${number}`;
    id = wanted.slice(0, LONGEST_ID - ending.length) + ending;
  }
  return id;
}

/**
 * Those of a file that a show lacks. Ids are made of names, and two lights may have the same; a maker also corrects a
 * file and leaves its name. What the operator has called the faders makes no difference.
 */
export function lackingProfiles(
  known: readonly FixtureProfile[],
  read: readonly FixtureProfile[],
): readonly FixtureProfile[] {
  const plain = known.map(({ faders, ...profile }) => profile);
  const all = [...known];
  for (const profile of read) {
    if (!plain.some((one) => isSameProfile(one, profile))) all.push({ ...profile, id: freeProfileId(all, profile.id) });
  }
  return all.slice(known.length);
}

/** Of several with one name, the number tells which is newer. */
export function listedName(profile: FixtureProfile, profiles: readonly FixtureProfile[]): string {
  const namesakes = profiles.filter(({ name }) => name === profile.name);
  const number = namesakes.indexOf(profile) + 1;
  if (namesakes.length === 1) return profile.name;
  return `${profile.name} (${number}${number === namesakes.length ? ', newest' : ''})`;
}
