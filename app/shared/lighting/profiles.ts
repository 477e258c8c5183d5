import { refuseUnless } from '../refusal.ts';
import { type FixtureAttribute, isColorAttribute, manualChannelAttributes } from './attributes.ts';
import type { DiscreteSlot } from './named-ranges.ts';
import { isIntegerInRange } from './values.ts';

/** One channel of a fixture. Slots are counted from 1, levels run from 0 to 1. */
export type ProfileChannel = {
  readonly attribute: FixtureAttribute;
  readonly coarse: number;
  /** The low byte of a 16-bit value. */
  readonly fine?: number;
  /** The level while no look sets one. */
  readonly home: number;
  readonly min?: number;
  readonly max?: number;
};

/** Always sent, in blackout too. */
export type FixedSlot = { readonly slot: number; readonly value: number; readonly note: string };

export const MOST_FIXED_SLOTS = 64;

export type FaderPresentation = { readonly label?: string; readonly color?: string };

/** The channels of one mode of a fixture type. */
export type FixtureProfile = {
  readonly id: string;
  readonly name: string;
  readonly footprint: number;
  /** Without a dimmer channel: its colours are scaled instead. */
  readonly virtualIntensity: boolean;
  /** By attribute. */
  readonly faders?: Readonly<Record<string, FaderPresentation>>;
  readonly channels: readonly ProfileChannel[];
  readonly fixedSlots?: readonly FixedSlot[];
  readonly discreteSlots?: readonly DiscreteSlot[];
};

export function profileHasAttribute(profile: FixtureProfile, attribute: unknown): boolean {
  return (
    (attribute === 'intensity' && profile.virtualIntensity) ||
    profile.channels.some((channel) => channel.attribute === attribute)
  );
}

/** With a light of such a profile, the show is played in simulation only. */
export const hasNamedChoices = ({ discreteSlots = [] }: FixtureProfile): boolean => discreteSlots.length > 0;

export const needsVirtualIntensity = (channels: readonly ProfileChannel[]): boolean =>
  channels.every(({ attribute }) => attribute !== 'intensity') &&
  channels.some(({ attribute }) => isColorAttribute(attribute));

/** Whatever a fader can move, with its level at rest. */
export function profileHomes({ channels, virtualIntensity }: FixtureProfile): [FixtureAttribute, number][] {
  const homes = channels.map(({ attribute, home }): [FixtureAttribute, number] => [attribute, home]);
  return virtualIntensity ? [...homes, ['intensity', 0]] : homes;
}

const inOrder = (attributes: readonly FixtureAttribute[]): ProfileChannel[] =>
  attributes.map((attribute, index) => ({ attribute, coarse: index + 1, home: 0 }));

const example = (id: string, name: string, ...attributes: readonly FixtureAttribute[]): FixtureProfile => ({
  id,
  name: `${name} (example)`,
  footprint: attributes.length,
  virtualIntensity: !attributes.includes('intensity'),
  channels: inOrder(attributes),
});

export const genericExampleProfiles: readonly FixtureProfile[] = [
  example('generic-dimmer', 'Generic Dimmer', 'intensity'),
  example('generic-3', 'Generic RGB', 'red', 'green', 'blue'),
  example('generic-4', 'Generic RGBW', 'red', 'green', 'blue', 'white'),
  example('generic-6', 'Generic RGBWA/UV', 'red', 'green', 'blue', 'white', 'amber', 'uv'),
];

export const manualProfileName = (footprint: number): string => `Generic ${footprint}-channel manual`;

export const isManualProfileName = (name: string): boolean => /^Generic \d+-channel manual$/.test(name);

export function genericManualProfile(channelCount: number): FixtureProfile {
  refuseUnless(isIntegerInRange(channelCount, 1, 64), 'Choose 1–64 manual channels');
  return {
    id: `generic-manual-${channelCount}`,
    name: manualProfileName(channelCount),
    footprint: channelCount,
    virtualIntensity: false,
    channels: inOrder(manualChannelAttributes.slice(0, channelCount)),
  };
}
