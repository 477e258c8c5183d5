import { sameContent } from '../../../shared/keep.ts';
import type { Operation } from '../../shell/operation.ts';
import { type AudioChannel, type ChannelInput, inputOf, withoutSolos } from '../model/channel.ts';
import type { AudioMaster } from '../model/master.ts';
import { changeMixer } from './change-mixer.ts';

const mergeIntoChannel: Operation<[id: string, fields: Partial<AudioChannel>]> = (state, moment, id, fields) =>
  changeMixer(state, moment, {
    channels: state.mixer.channels.map((channel) => (channel.id === id ? { ...channel, ...fields } : channel)),
  });

/** A solo is for listening: brought back by an Undo, it would silence everybody else. */
const isSolo = (fields: Partial<AudioChannel>): boolean => Object.keys(fields).join() === 'solo';

/** Anything but its input, which `changeChannelInput` has to connect. */
export const updateAudioChannel: Operation<
  [id: string, fields: Partial<Omit<AudioChannel, 'id' | keyof ChannelInput>>]
> = (state, moment, id, fields) => ({ ...mergeIntoChannel(state, moment, id, fields), lasting: isSolo(fields) });

/** Only while the channel still has the input `from`: a choice that fails late must not undo a newer one. */
export const takeChannelInput: Operation<[id: string, from: ChannelInput, to: ChannelInput]> = (
  state,
  moment,
  id,
  from,
  to,
) =>
  state.mixer.channels.some((channel) => channel.id === id && sameContent(inputOf(channel), from))
    ? mergeIntoChannel(state, moment, id, to)
    : {};

export const updateAudioMaster: Operation<[fields: Partial<AudioMaster>]> = (state, moment, fields) =>
  changeMixer(state, moment, { master: { ...state.mixer.master, ...fields } });

export const selectAudioChannel: Operation<[id: string]> = (state, moment, id) =>
  state.mixer.channels.some((channel) => channel.id === id)
    ? changeMixer(state, moment, { selectedChannelId: id })
    : {};

export const clearSolos: Operation = (state, moment) => ({
  ...changeMixer(state, moment, { channels: withoutSolos(state.mixer.channels) }),
  lasting: true,
});
