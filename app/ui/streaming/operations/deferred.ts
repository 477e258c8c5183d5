import type { Operation } from '../../shell/operation.ts';

/** Stream and recording have ended: what was recalled meanwhile takes its place. */
export const applyDeferred: Operation = (state) => {
  const { deferred } = state.streaming;
  return deferred ? { state: { ...state, streaming: { ...state.streaming, ...deferred, deferred: null } } } : {};
};
