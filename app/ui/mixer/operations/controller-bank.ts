import { clamp } from '../../../shared/clamp.ts';
import type { Operation } from '../../shell/operation.ts';
import { changeMixer } from './change-mixer.ts';

/** Moves a controller's strips to the next channels or the ones before. It stays at either end. */
export const stepAudioMidiBank: Operation<[step: 1 | -1]> = (state, moment, step) => {
  const { channels, midiBank, midiWidth } = state.mixer;
  const last = Math.max(0, Math.ceil(channels.length / midiWidth) - 1);
  return changeMixer(state, moment, { midiBank: clamp(midiBank + step, 0, last) });
};
