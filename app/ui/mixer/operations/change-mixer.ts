import type { Operation } from '../../shell/operation.ts';
import type { MixerState } from '../model/mixer-state.ts';

/** What the sound engine found to be so. */
export const changeMixer: Operation<[change: Partial<MixerState>]> = (state, _, change) => ({
  state: { ...state, mixer: { ...state.mixer, ...change } },
});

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
