import type { FixtureAttribute } from '../../../shared/lighting/attributes.ts';
import { type EffectGroup, validateEffectGroups } from '../../../shared/lighting/effect-groups.ts';
import type { FixtureProfile } from '../../../shared/lighting/profiles.ts';
import type { LightingLook, LightingShow } from '../../../shared/lighting/show.ts';
import { refuseUnless } from '../../../shared/refusal.ts';

export type ChannelChoice = { readonly attribute: FixtureAttribute; readonly label: string };

export function channelChoices(profile: FixtureProfile | undefined): readonly ChannelChoice[] {
  if (!profile) return [];
  const channels = profile.channels.map(({ attribute, coarse }) => ({
    attribute,
    label: `CH ${coarse} · ${profile.faders?.[attribute]?.label ?? attribute}`,
  }));
  return profile.virtualIntensity ? [{ attribute: 'intensity', label: 'Intensity (virtual)' }, ...channels] : channels;
}

/** Those of the first light that all the others have too. */
export function sharedChoices([
  first = [],
  ...others
]: readonly (readonly ChannelChoice[])[]): readonly ChannelChoice[] {
  return first.filter(({ attribute }) => others.every((choices) => choices.some((one) => one.attribute === attribute)));
}

/** A group that was edited goes to the end. */
export function withEffectGroup(show: LightingShow, group: EffectGroup): LightingShow {
  refuseUnless(group.targets.length > 0, 'Choose at least one light and its channel.');
  const others = withoutEffectGroup(show, group.id).effectGroups ?? [];
  const effectGroups = [...others, { ...group, name: group.name.trim() }];
  const faults = validateEffectGroups(effectGroups, show);
  refuseUnless(faults.length === 0, faults.join('; '));
  return { ...show, effectGroups };
}

export const withoutEffectGroup = (show: LightingShow, id: string): LightingShow => ({
  ...show,
  effectGroups: show.effectGroups?.filter((group) => group.id !== id),
});

/** The finest step of a 16-bit channel. */
const SAME_LEVEL = 1 / 65_535;

/** Where its fader stands: at the first target's level. */
export function effectGroupLevel({ targets }: EffectGroup, look: LightingLook) {
  const [level = 0, ...others] = targets.map(({ fixtureId, attribute }) => look[fixtureId]?.[attribute] ?? 0);
  return { level, mixed: others.some((other) => Math.abs(other - level) > SAME_LEVEL) };
}
