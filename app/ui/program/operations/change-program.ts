import type { Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import type { ProgramSlice } from '../model/program-state.ts';

export const changeProgram = (state: State, part: Partial<ProgramSlice>, say?: string): Outcome => ({
  state: { ...state, program: { ...state.program, ...part } },
  say,
});
