import type { Operation } from '../../shell/operation.ts';
import type { AudioChannel, EqBand } from '../model/channel.ts';
import type { AudioMaster } from '../model/master.ts';
import { changeMixer } from './change-mixer.ts';

export const updateAudioChannel: Operation<[id: string, fields: Partial<Omit<AudioChannel, 'id'>>]> = (
  state,
  moment,
  id,
  fields,
) =>
  changeMixer(state, moment, {
    channels: state.mixer.channels.map((channel) => (channel.id === id ? { ...channel, ...fields } : channel)),
  });

export const updateChannelEqBand: Operation<
  [channelId: string, bandId: string, fields: Partial<Omit<EqBand, 'id'>>]
> = (state, moment, channelId, bandId, fields) => {
  const channel = state.mixer.channels.find(({ id }) => id === channelId);
  if (!channel) return {};
  const eq = channel.eq.map((band) => (band.id === bandId ? { ...band, ...fields } : band));
  return updateAudioChannel(state, moment, channelId, { eq });
};

export const updateAudioMaster: Operation<[fields: Partial<AudioMaster>]> = (state, moment, fields) =>
  changeMixer(state, moment, { master: { ...state.mixer.master, ...fields } });

export const selectAudioChannel: Operation<[id: string]> = (state, moment, id) =>
  state.mixer.channels.some((channel) => channel.id === id)
    ? changeMixer(state, moment, { selectedChannelId: id })
    : {};

export const clearSolos: Operation = (state, moment) =>
  changeMixer(state, moment, { channels: state.mixer.channels.map((channel) => ({ ...channel, solo: false })) });
