/*
 * Merges some fields into the control state and keeps its other fields; changeControl does so
 * without a sentence for the activity line.
 */
import type { Operation, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { ControlState } from '../model/control-state.ts';

export const withControl = (state: State, part: Partial<ControlState>, say?: string): Outcome => ({
  state: { ...state, control: { ...state.control, ...part } },
  say,
});

export const changeControl: Operation<[part: Partial<ControlState>]> = (state, _, part) => withControl(state, part);
