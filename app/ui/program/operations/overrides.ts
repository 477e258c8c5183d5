import type { Operation } from '../../shell/operation.ts';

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
