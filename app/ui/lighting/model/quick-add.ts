/*
 * Adds one light or a run of equal lights to a show, from a template or as a manual light.
 * planQuickAddBatch checks the numbers, fits the template to the wanted footprint, adds the first
 * light with its profile, then copies that light for the others. All of them share the one new
 * profile and differ in id, name and address. The resulting show passes through checkedShow before
 * it is returned.
 */
import { isWholeWithin } from '../../../shared/check.ts';
import { withProfiles } from '../../../shared/lighting/fixtures.ts';
import { genericManualProfile } from '../../../shared/lighting/profiles.ts';
import { type LightingShow, SLOTS } from '../../../shared/lighting/show.ts';
import { checkedShow } from '../../../shared/lighting/validate-show.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type FixtureTemplate, normalizeFixtureTemplate } from '../../fixtures/model/profiles/templates.ts';
import { BATCH_TOO_LONG, hasLengthUpTo, isAddress } from './batch-patch.ts';
import {
  type AddedLight,
  addManualLight,
  isManualProfile,
  MOST_LIGHTS,
  MOST_MANUAL_CHANNELS,
  type NewLightIds,
  type QuickAddRequest,
} from './manual-lights.ts';
import { LONGEST_NAME, withHungFixtures } from './show-edits.ts';

export function addLightFromTemplate(
  show: LightingShow,
  template: FixtureTemplate,
  request: Omit<QuickAddRequest, 'count' | 'lightCount'>,
  ids: NewLightIds,
): AddedLight {
  // The template's own ids are replaced by the caller's below, so one template can be added
  // repeatedly as long as `ids` are fresh.
  const { profile, fixture } = normalizeFixtureTemplate(template);
  const { address, universe } = request;
  const [name, group] = [request.name.trim(), request.group.trim()];
  refuseUnless(hasLengthUpTo(group, LONGEST_NAME), 'Choose or create a group (1–160 characters)');
  refuseUnless(hasLengthUpTo(name, LONGEST_NAME), 'Give the new light a name (1–160 characters)');
  const light = { ...fixture, id: ids.fixture, name, group, profileId: ids.profile, universe, address };
  const own = { ...profile, id: ids.profile };
  return { show: checkedShow(withHungFixtures(withProfiles(show, [own]), [light])), fixtureId: light.id };
}

/** A manual light gets a fader for each further slot. Any other only leaves them free. */
function widened(template: FixtureTemplate, footprint: number): FixtureTemplate {
  // A template can be widened but never narrowed, since its channels need their slots.
  const { profile } = template;
  refuseUnless(
    footprint >= profile.footprint,
    `This template requires at least ${profile.footprint} channels per light`,
  );
  const getsFaders = footprint > profile.footprint && isManualProfile(profile);
  refuseUnless(!getsFaders || footprint <= MOST_MANUAL_CHANNELS, 'A manual light supports up to 64 channels');
  // Channels are generated for the full new footprint and those the template already covers are
  // cut off. Going from 4 to 6 skips the first 4 and appends what follows.
  const further = getsFaders ? genericManualProfile(footprint).channels.slice(profile.footprint) : [];
  return { ...template, profile: { ...profile, footprint, channels: [...profile.channels, ...further] } };
}

/** Lights of one new profile, one behind the other. */
export function planQuickAddBatch(
  show: LightingShow,
  request: QuickAddRequest,
  createId: () => string,
  template?: FixtureTemplate,
): AddedLight & { readonly fixtureIds: readonly string[] } {
  const { count, lightCount, address } = request;
  // Comes first because the sums below rely on a whole, positive number of lights.
  refuseUnless(isWholeWithin(1, MOST_LIGHTS)(lightCount), 'Choose 1–512 whole lights');
  refuseUnless(
    show.fixtures.length + lightCount <= MOST_LIGHTS,
    'This batch would exceed the show limit of 512 lights',
  );
  // With a template the limit is a whole universe's slots. A manual template is held to the lower
  // manual limit later, in `widened`.
  refuseUnless(
    isWholeWithin(1, template ? SLOTS : MOST_MANUAL_CHANNELS)(count),
    'Choose a valid whole number of channels per light',
  );
  // Both ends of the run must be addresses. Three lights of 4 channels from address 1 end at 1 +
  // 12 - 1 = 12.
  refuseUnless(isAddress(address) && isAddress(address + count * lightCount - 1), BATCH_TOO_LONG);
  const fitted = template && widened(template, count);
  refuseUnless(request.name.trim() !== '', 'Give the lights a name');

  // At least one light is certain by now, so the default name just satisfies the type.
  const [name = '', ...otherNames] = lightNames(request.name.trim(), lightCount);
  const ids = { profile: createId(), fixture: createId() };
  const first = fitted
    ? addLightFromTemplate(show, fitted, { ...request, name }, ids)
    : addManualLight(show, { ...request, mode: 'new', name }, ids);
  // The copies are taken from the show's last fixture, so the light just added has to stand at the
  // end of the list. From address 10 with 4 channels each, they go to 14, 18 and so on.
  const others = first.show.fixtures
    .slice(-1)
    .flatMap((light) =>
      otherNames.map((name, index) => ({ ...light, id: createId(), name, address: address + (index + 1) * count })),
    );
  return {
    show: checkedShow(withHungFixtures(first.show, others)),
    fixtureId: first.fixtureId,
    fixtureIds: [first.fixtureId, ...others.map(({ id }) => id)],
  };
}

/** A name that ends in a number counts on from it. */
function lightNames(name: string, count: number): readonly string[] {
  // A single light keeps its name as typed, without a number.
  if (count === 1) return [name];
  // The lazy stem leaves all the closing digits to the number: "Spot 9" for two lights gives "Spot
  // 9" and "Spot 10". "Wash" has none, so it gives "Wash 1" and "Wash 2". BigInt keeps very long
  // numbers exact.
  const [, stem = `${name} `, first = '1'] = /^(.*?)(\d+)$/.exec(name) ?? [];
  return Array.from({ length: count }, (_, index) => `${stem}${BigInt(first) + BigInt(index)}`);
}
