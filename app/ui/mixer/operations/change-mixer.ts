import type { Operation } from '../../shell/operation.ts';
import { keepingRecorded, type MixerState } from '../model/mixer-state.ts';

/** Whoever changes the channels comes through here: none that is recorded goes, or changes its width. */
export const changeMixer: Operation<[change: Partial<MixerState>]> = (state, _, change) => {
  const channels = change.channels && { channels: keepingRecorded(state.mixer, change.channels) };
  return { state: { ...state, mixer: { ...state.mixer, ...change, ...channels } } };
};

/** A device tells how many inputs it has only once it is open. */
export const noteInputCount: Operation<[deviceId: string, inputChannels: number]> = (
  state,
  moment,
  deviceId,
  inputChannels,
) =>
  changeMixer(state, moment, {
    inputDevices: state.mixer.inputDevices.map((one) => (one.deviceId === deviceId ? { ...one, inputChannels } : one)),
  });
