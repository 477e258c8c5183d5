import { isWholeWithin } from '../../../shared/check.ts';
import { isManualChannelAttribute } from '../../../shared/lighting/attributes.ts';
import { type PatchedLight, withProfiles } from '../../../shared/lighting/fixtures.ts';
import { type FixtureProfile, genericManualProfile, isManualProfileName } from '../../../shared/lighting/profiles.ts';
import type { LightingShow, PatchedFixture } from '../../../shared/lighting/show.ts';
import { checkedShow } from '../../../shared/lighting/validate-show.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { findFreeAddressRange, hasLengthUpTo, isAddress, LONGEST_BASE_NAME, NO_ADDRESS } from './batch-patch.ts';
import { lightsOf } from './programmer.ts';
import { changeFixture, LONGEST_NAME, withHungFixtures } from './show-edits.ts';

// A manual light has no known functions: one fader a channel, and the operator finds out what each does.

export const MOST_MANUAL_CHANNELS = 64;
export const MOST_LIGHTS = 512;

export type QuickAddRequest = Pick<PatchedFixture, 'address' | 'universe' | 'group' | 'name'> & {
  /** Channels of each light. */
  readonly count: number;
  readonly lightCount: number;
};

export type ManualLightRequest = Omit<QuickAddRequest, 'lightCount'> & {
  readonly mode: 'new' | 'extend';
  /** The light to extend. */
  readonly fixtureId?: string;
};

export type NewLightIds = { readonly profile: string; readonly fixture: string };

export type AddedLight = { readonly show: LightingShow; readonly fixtureId: string };

export const isManualProfile = ({
  virtualIntensity,
  fixedSlots,
  discreteSlots,
  channels,
  footprint,
}: FixtureProfile): boolean =>
  !virtualIntensity &&
  !fixedSlots?.length &&
  !discreteSlots?.length &&
  channels.every(
    ({ attribute, coarse, fine }) =>
      isManualChannelAttribute(attribute) &&
      attribute === `channel${coarse}` &&
      coarse <= footprint &&
      fine === undefined,
  );

export function isManualChannelFixture(show: LightingShow, fixture: PatchedFixture): boolean {
  const profile = show.profiles.find(({ id }) => id === fixture.profileId);
  return profile !== undefined && isManualProfile(profile);
}

export const findFreeManualAddress = (show: LightingShow, count: number, universe: number): number =>
  findFreeAddressRange(show, genericManualProfile(count).footprint, universe);

function manualLight(show: LightingShow, fixtureId: string | undefined, refusal: string): PatchedLight {
  const [light] = lightsOf(show, [fixtureId ?? '']);
  refuseUnless(light !== undefined && isManualChannelFixture(show, light.fixture), refusal);
  return light;
}

/** The old profile stays while other lights share it. */
const withOwnProfile = (show: LightingShow, fixtureId: string, profile: FixtureProfile): LightingShow =>
  checkedShow(withProfiles(changeFixture(show, fixtureId, { profileId: profile.id }), [profile]));

export function appendManualChannels(
  show: LightingShow,
  fixtureId: string,
  count: number,
  profileId: string,
): LightingShow {
  const { fixture, profile } = manualLight(
    show,
    fixtureId,
    'Select one generic manual-channel light to append channels',
  );
  refuseUnless(isWholeWithin(1, Infinity)(count), 'Choose a whole number of channels to add');
  const total = profile.footprint + count;
  refuseUnless(total <= MOST_MANUAL_CHANNELS, 'A manual light supports up to 64 channels; add another light for more');
  refuseUnless(isAddress(fixture.address + total - 1), 'These channels would exceed DMX address 512');
  const generic = genericManualProfile(total);
  return withOwnProfile(show, fixtureId, {
    ...generic,
    id: profileId,
    channels: [...profile.channels, ...generic.channels.slice(profile.footprint)],
    ...(profile.faders && { faders: profile.faders }),
  });
}

export function addManualLight(show: LightingShow, request: ManualLightRequest, ids: NewLightIds): AddedLight {
  const { count, address, universe } = request;
  const [name, group] = [request.name.trim(), request.group.trim()];
  refuseUnless(isWholeWithin(1, MOST_MANUAL_CHANNELS)(count), 'Choose 1–64 whole channels');
  refuseUnless(isAddress(address), NO_ADDRESS);
  refuseUnless(isWholeWithin(1, 16)(universe), 'Choose universe 1–16');
  refuseUnless(hasLengthUpTo(group, LONGEST_NAME), 'Choose or create a group (1–160 characters)');

  if (request.mode === 'extend') {
    const { id } = manualLight(show, request.fixtureId, 'Choose a generic manual-channel light to extend').fixture;
    const moved = changeFixture(show, id, { address, universe, group });
    return { show: appendManualChannels(moved, id, count, ids.profile), fixtureId: id };
  }
  refuseUnless(hasLengthUpTo(name, LONGEST_BASE_NAME), 'Give the new light a name (1–150 characters)');
  const light = { id: ids.fixture, name, group, profileId: ids.profile, universe, address, x: 0.5, y: 0.5 };
  const profile = { ...genericManualProfile(count), id: ids.profile };
  return { show: checkedShow(withHungFixtures(withProfiles(show, [profile]), [light])), fixtureId: light.id };
}

/** Brings back the faders that were deleted inside its footprint. */
export function restoreManualChannels(show: LightingShow, fixtureId: string, profileId: string): LightingShow {
  const { profile } = manualLight(show, fixtureId, 'Choose a generic manual light to restore channels');
  const generic = genericManualProfile(profile.footprint);
  return withOwnProfile(show, fixtureId, {
    ...profile,
    id: profileId,
    name: isManualProfileName(profile.name) ? generic.name : profile.name,
    channels: generic.channels.map(
      (channel) => profile.channels.find(({ coarse }) => coarse === channel.coarse) ?? channel,
    ),
  });
}
