import { type FixtureAttribute, fixtureAttributes } from '../../../../shared/lighting/attributes.ts';
import {
  type EffectWaveform,
  effectWaveforms,
  type LightingEffect,
  waveformAttributes,
} from '../../../../shared/lighting/collections.ts';
import type { PatchedLight } from '../../../../shared/lighting/fixtures.ts';
import { profileHasAttribute } from '../../../../shared/lighting/profiles.ts';
import type { LightingShow } from '../../../../shared/lighting/show.ts';
import { withoutEntry } from './entries.ts';

/** What every one of the lights has. */
export function commonAttributes(lights: readonly PatchedLight[]): readonly FixtureAttribute[] {
  const profiles = [...new Set(lights.map(({ profile }) => profile))];
  if (profiles.length === 0) return [];
  return fixtureAttributes.filter((attribute) => profiles.every((profile) => profileHasAttribute(profile, attribute)));
}

export const availableWaveforms = (attributes: readonly FixtureAttribute[]): readonly EffectWaveform[] =>
  effectWaveforms.filter((waveform) => waveformAttributes(waveform).every((needed) => attributes.includes(needed)));

/** Moving heads begin within the middle half of their travel. */
export function newEffect(chosen: Omit<LightingEffect, 'low' | 'high' | 'spread' | 'reverse'>): LightingEffect {
  const margin = waveformAttributes(chosen.waveform).includes('pan') ? 0.25 : 0;
  return { ...chosen, low: margin, high: 1 - margin, spread: 1, reverse: false };
}

/** With the MIDI mappings that start it. */
export const deleteEffect = (show: LightingShow, id: string): LightingShow => ({
  ...show,
  effects: withoutEntry(show.effects, id),
  midiBindings: show.midiBindings.filter(({ action }) => action.kind !== 'effect' || action.target !== id),
});
