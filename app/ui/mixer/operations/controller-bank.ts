import { clamp } from '../../../shared/clamp.ts';
import type { Operation } from '../../shell/operation.ts';
import type { MixerState } from '../model/mixer-state.ts';
import { changeMixer } from './change-mixer.ts';

/** The bank of a controller's strips, which channels that were deleted may have left behind. */
export const midiBankOf = ({ channels, midiBank, midiWidth }: MixerState): number =>
  clamp(midiBank, 0, Math.max(0, Math.ceil(channels.length / midiWidth) - 1));

/** Moves a controller's strips to the next channels or the ones before. It stays at either end. */
export const stepAudioMidiBank: Operation<[step: 1 | -1]> = (state, moment, step) => {
  const { mixer } = state;
  return changeMixer(state, moment, { midiBank: midiBankOf({ ...mixer, midiBank: midiBankOf(mixer) + step }) });
};
