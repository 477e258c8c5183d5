import type { Vst3Insert } from '../../../shared/vst3-chains.ts';
import type { BuiltinInsert } from '../../effects/model/builtin-insert.ts';
import type { CoreProcessor } from '../../effects/model/processors.ts';
import type { Operation } from '../../shell/operation.ts';
import { without } from '../model/routing-edits.ts';
import { changeMixer } from './change-mixer.ts';
import { updateAudioChannel } from './channels.ts';

export const setChain: Operation<[stripId: string, chain: readonly BuiltinInsert[]]> = (
  state,
  moment,
  stripId,
  chain,
) => changeMixer(state, moment, { chains: { ...state.mixer.chains, [stripId]: chain } });

export const setPlugins: Operation<[stripId: string, chain: readonly Vst3Insert[]]> = (
  state,
  moment,
  stripId,
  chain,
) => {
  const { plugins } = state.mixer;
  return changeMixer(state, moment, {
    plugins: chain.length > 0 ? { ...plugins, [stripId]: chain } : without(plugins, stripId),
  });
};

/** Switches a channel's own equaliser, compressor or gate. Its settings stay. */
export const enableCoreProcessor: Operation<[channelId: string, key: CoreProcessor, enabled: boolean]> = (
  state,
  moment,
  channelId,
  key,
  enabled,
) => {
  const channel = state.mixer.channels.find(({ id }) => id === channelId);
  if (!channel) return {};
  return key === 'eq'
    ? changeMixer(state, moment, { eqBypass: { ...state.mixer.eqBypass, [channelId]: !enabled } })
    : updateAudioChannel(state, moment, channelId, { [key]: { ...channel[key], bypass: !enabled } });
};
