import type { Operation } from '../../shell/operation.ts';
import type { MixerState } from '../model/mixer-state.ts';

/** What the sound engine found to be so. */
export const changeMixer: Operation<[change: Partial<MixerState>]> = (state, _, change) => ({
  state: { ...state, mixer: { ...state.mixer, ...change } },
});
