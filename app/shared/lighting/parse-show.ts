import { Refusal, refuseUnless } from '../refusal.ts';
import { renewed } from '../renewal.ts';
import { isManualChannelAttribute } from './attributes.ts';
import { normalizeShowCollections } from './collections.ts';
import { normalizeEffectGroups } from './effect-groups.ts';
import { writtenFadeCurve } from './fade.ts';
import { mergeLooks } from './looks.ts';
import { validateDiscreteSlots } from './named-ranges.ts';
import { type FaderPresentation, type FixtureProfile, isManualProfileName, manualProfileName } from './profiles.ts';
import type { LightingScene, LightingShow, PatchedFixture } from './show.ts';
import { normalizeStagePlacement } from './stage-placement.ts';
import { normalizeStageRoom } from './stage-room.ts';
import { isShowFrame, refuseUnsound } from './validate-show.ts';
import { pick } from './values.ts';

/** In characters of its JSON text. */
export const LARGEST_SHOW = 2 * 1024 * 1024;

const normalizeFader = ({ label, color }: FaderPresentation): FaderPresentation => ({
  ...(label && { label: label.trim() }),
  ...(color && { color: color.toLowerCase() }),
});

function normalizeProfile(profile: FixtureProfile): FixtureProfile {
  const { id, name, footprint, virtualIntensity, faders, channels, fixedSlots = [], discreteSlots = [] } = profile;
  const manual = isManualProfileName(name) && channels.every(({ attribute }) => isManualChannelAttribute(attribute));
  return {
    id,
    name: manual ? manualProfileName(footprint) : name,
    footprint,
    virtualIntensity,
    ...(faders && {
      faders: Object.fromEntries(Object.entries(faders).map(([key, fader]) => [key, normalizeFader(fader)])),
    }),
    channels: channels.map((channel) => pick(channel, 'attribute', 'coarse', 'fine', 'home', 'min', 'max')),
    ...(fixedSlots.length > 0 && { fixedSlots: fixedSlots.map((slot) => pick(slot, 'slot', 'value', 'note')) }),
    ...(discreteSlots.length > 0 && { discreteSlots: validateDiscreteSlots(discreteSlots, footprint) }),
  };
}

const normalizeFixture = (fixture: PatchedFixture): PatchedFixture => ({
  ...pick(fixture, 'id', 'name', 'group'),
  ...(fixture.groups && { groups: [...new Set(fixture.groups)] }),
  ...pick(fixture, 'profileId', 'universe', 'address', 'x', 'y'),
  ...(fixture.stagePlacement && { stagePlacement: normalizeStagePlacement(fixture.stagePlacement) }),
  ...pick(fixture, 'invertPan', 'invertTilt', 'groupIntensityAttribute'),
});

const normalizeScene = (scene: LightingScene): LightingScene => ({
  ...pick(scene, 'folderId', 'id', 'name', 'fadeMs'),
  ...writtenFadeCurve(scene.fadeCurve),
  favorite: scene.favorite,
  look: mergeLooks(scene.look),
  paletteIds: [...(scene.paletteIds ?? [])],
});

/** A sound show as it is written: only its own fields, in their order. */
export function normalizeLightingShow(show: LightingShow): LightingShow {
  return {
    version: 3,
    name: show.name,
    ...(show.stageRoom && { stageRoom: normalizeStageRoom(show.stageRoom) }),
    profiles: show.profiles.map(normalizeProfile),
    ...(show.effectGroups && { effectGroups: normalizeEffectGroups(show.effectGroups) }),
    fixtures: show.fixtures.map(normalizeFixture),
    sceneFolders: (show.sceneFolders ?? []).map((folder) => pick(folder, 'id', 'name', 'parentId')),
    scenes: show.scenes.map(normalizeScene),
    ...normalizeShowCollections(show),
  };
}

/** The door for every show from outside. One that is wrong anywhere is refused whole. */
export function parseLightingShow(text: string): LightingShow {
  refuseUnless(text.length <= LARGEST_SHOW, 'Show file exceeds 2 MB');
  try {
    const show = renewed(isShowFrame, JSON.parse(text));
    refuseUnsound(show);
    return normalizeLightingShow(show);
  } catch (error) {
    throw error instanceof SyntaxError ? new Refusal(`Not a readable lighting show (${error.message})`) : error;
  }
}

/** The same door, for a show that came as a value. */
export function readLightingShow(value: unknown): LightingShow {
  return parseLightingShow(JSON.stringify(value ?? null));
}
