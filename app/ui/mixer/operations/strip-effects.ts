import { refuseUnless } from '../../../shared/refusal.ts';
import type { Moment, Operation } from '../../shell/operation.ts';
import type { MixerState, StripEffects } from '../model/mixer-state.ts';
import { without } from '../model/routing-edits.ts';
import { type ChannelStripPreset, scopeOf, withStripSettings } from '../model/strip-preset.ts';
import { changeMixer } from './change-mixer.ts';

export const withoutEffects = (mixer: MixerState, ...stripIds: readonly string[]): MixerState => ({
  ...mixer,
  chains: without(mixer.chains, ...stripIds),
  plugins: without(mixer.plugins, ...stripIds),
  eqBypass: without(mixer.eqBypass, ...stripIds),
});

/** A strip without effects has no entries. */
export function withEffects(mixer: MixerState, stripId: string, { builtin, vst, eqBypass }: StripEffects): MixerState {
  const bare = withoutEffects(mixer, stripId);
  return {
    ...bare,
    ...(builtin.length > 0 && { chains: { ...bare.chains, [stripId]: builtin } }),
    ...(vst.length > 0 && { plugins: { ...bare.plugins, [stripId]: vst } }),
    ...(eqBypass && { eqBypass: { ...bare.eqBypass, [stripId]: true } }),
  };
}

/** Meters and editors find an insert by its id, so a copy gets another. */
export const copyOf = (effects: StripEffects, moment: Moment): StripEffects => ({
  ...effects,
  builtin: effects.builtin.map((insert) => ({ ...insert, id: moment.newId() })),
});

export const applyStripPreset: Operation<[stripId: string, preset: ChannelStripPreset]> = (
  state,
  moment,
  stripId,
  preset,
) => {
  refuseUnless(preset.scope === scopeOf(stripId), 'Choose a preset for this strip type');
  const { channels, master } = state.mixer;
  return changeMixer(state, moment, {
    ...withEffects(state.mixer, stripId, copyOf(preset, moment)),
    master: stripId === 'master' ? withStripSettings(master, preset.settings) : master,
    channels: channels.map((one) => (one.id === stripId ? withStripSettings(one, preset.settings) : one)),
  });
};
