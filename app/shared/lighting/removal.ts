// Taking a light or one of its faders out of a show, with everything that referred to it.
import { type LightingEffect, profileCanPlay } from './collections.ts';
import { pruneEffectGroupTargets } from './effect-groups.ts';
import { patchedLights, profilesByFixture, withProfiles } from './fixtures.ts';
import { type FixtureProfile, isManualProfileName, manualProfileName, profileHasAttribute } from './profiles.ts';
import type { LightingLook, LightingShow, PatchedFixture } from './show.ts';
import { checkedShow } from './validate-show.ts';
import { omit } from './values.ts';

/** After a change of the patch: effects keep the lights that can still play them, and what is left empty goes. */
function withoutLooseEnds(show: LightingShow, clean: (look: LightingLook) => LightingLook): LightingShow {
  const profiles = profilesByFixture(show);
  const canPlay = ({ attribute, waveform }: LightingEffect, id: string): boolean => {
    const profile = profiles.get(id);
    return profile !== undefined && profileHasAttribute(profile, attribute) && profileCanPlay(profile, waveform);
  };
  const effects = show.effects
    .map((effect) => ({ ...effect, fixtureIds: effect.fixtureIds.filter((id) => canPlay(effect, id)) }))
    .filter(({ fixtureIds }) => fixtureIds.length > 0);
  return {
    ...withProfiles(show),
    ...(show.effectGroups && { effectGroups: pruneEffectGroupTargets(show) }),
    scenes: show.scenes.map((scene) => ({ ...scene, look: clean(scene.look) })),
    palettes: show.palettes.map((palette) => ({ ...palette, look: clean(palette.look) })),
    effects,
    midiBindings: show.midiBindings.filter(
      ({ action }) => action.kind !== 'effect' || effects.some(({ id }) => id === action.target),
    ),
  };
}

export function removeFixtureFromShow(show: LightingShow, fixtureId: string): LightingShow {
  const fixtures = show.fixtures.filter(({ id }) => id !== fixtureId);
  return withoutLooseEnds({ ...show, fixtures }, (look) => omit(look, fixtureId));
}

export function dropAttributeFromLook(
  look: LightingLook,
  fixtureIds: readonly string[],
  attribute: string,
  existing: ReadonlySet<string>,
): LightingLook {
  return Object.fromEntries(
    Object.entries(look)
      .filter(([id]) => existing.has(id))
      .map(([id, levels]) => [id, fixtureIds.includes(id) ? omit(levels, attribute) : levels]),
  );
}

/**
 * Nothing when nothing would be left to control. A manual light ends at the last slot that is still used; of others the
 * profile knows how long they are.
 */
function profileWithout(profile: FixtureProfile, attribute: string, newId: () => string): FixtureProfile | undefined {
  const { name, faders, fixedSlots = [], discreteSlots = [] } = profile;
  const channels = profile.channels.filter((channel) => channel.attribute !== attribute);
  if (channels.length === 0 && discreteSlots.length === 0) return undefined;
  const isManual = isManualProfileName(name);
  const lastSlot = Math.max(
    ...channels.flatMap(({ coarse, fine = 1 }) => [coarse, fine]),
    ...[...fixedSlots, ...discreteSlots].map(({ slot }) => slot),
  );
  const footprint = isManual ? lastSlot : profile.footprint;
  return {
    ...profile,
    id: newId(),
    name: isManual ? manualProfileName(footprint) : name,
    footprint,
    virtualIntensity: profile.virtualIntensity && attribute !== 'intensity',
    ...(faders && { faders: omit(faders, attribute) }),
    channels,
  };
}

/** The lights that lose the attribute get a new profile, one for all that shared theirs. No address changes. */
export function removeChannelFromFixtures(
  show: LightingShow,
  fixtureIds: readonly string[],
  attribute: string,
  newId: () => string,
): LightingShow {
  const cut = new Map<FixtureProfile, FixtureProfile | undefined>();
  const fixtures = patchedLights(show).flatMap(({ fixture, profile }): PatchedFixture[] => {
    if (!fixtureIds.includes(fixture.id) || !profileHasAttribute(profile, attribute)) return [fixture];
    if (!cut.has(profile)) cut.set(profile, profileWithout(profile, attribute, newId));
    const rest = cut.get(profile);
    if (!rest) return [];
    const { groupIntensityAttribute, ...undimmed } = fixture;
    return [{ ...(groupIntensityAttribute === attribute ? undimmed : fixture), profileId: rest.id }];
  });
  const profiles = [...show.profiles, ...[...cut.values()].filter((profile) => profile !== undefined)];
  const existing = new Set(fixtures.map(({ id }) => id));
  return checkedShow(
    withoutLooseEnds({ ...show, profiles, fixtures }, (look) =>
      dropAttributeFromLook(look, fixtureIds, attribute, existing),
    ),
  );
}
