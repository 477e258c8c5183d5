import type { Operation } from '../../shell/operation.ts';
import { changeProgram } from './change-program.ts';

/** FTB. */
export const toggleBlackout: Operation = (state) => {
  const blackout = !state.program.blackout;
  return {
    state: { ...state, program: { ...state.program, blackout } },
    say: blackout ? 'Program faded to black' : 'Program restored from black',
  };
};

/** CLR. */
export const toggleGraphicsCleared: Operation = (state) => {
  const graphicsCleared = !state.program.graphicsCleared;
  return {
    state: { ...state, program: { ...state.program, graphicsCleared } },
    say: graphicsCleared ? 'Graphics cleared' : 'Graphics restored',
  };
};

export const toggleStreamClean: Operation = (state) => {
  const streamClean = !state.program.streamClean;
  return changeProgram(state, { streamClean }, streamClean ? 'Clean stream feed enabled' : 'Stream graphics enabled');
};

export const toggleStageDisplay: Operation = (state) => {
  const stageDisplay = !state.program.stageDisplay;
  return changeProgram(state, { stageDisplay }, stageDisplay ? 'Stage confidence restored' : 'Stage display blanked');
};
