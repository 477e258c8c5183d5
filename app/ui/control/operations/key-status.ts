/*
 * Replaces the key status and gives no sentence for the activity line.
 */
import type { Operation } from '../../shell/operation.ts';

export const setKeyStatus: Operation<[status: string]> = (state, _, keyStatus) => ({
  state: { ...state, control: { ...state.control, keyStatus } },
});
