/*
 * Replaces the whole lighting state with the given active flag.
 */
import type { Operation } from '../../shell/operation.ts';

export const setLightingActive: Operation<[active: boolean]> = (state, _, active) => ({
  state: { ...state, lighting: { active } },
});
