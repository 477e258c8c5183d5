import type { Operation } from '../../shell/operation.ts';
import { defaultMainDisplay, projector } from '../model/displays.ts';
import type { DetectedDisplay } from '../model/output-channel.ts';

/** The screens as they are now. Program goes to the first that is not the operator's own. */
export const setDisplays: Operation<[detected: readonly DetectedDisplay[]]> = (state, _, detected) => {
  const displays = detected.length > 0 ? detected : [defaultMainDisplay];
  const programDisplayId = projector(displays)?.id ?? state.outputs.programDisplayId;
  return { state: { ...state, outputs: { ...state.outputs, displays, programDisplayId } } };
};

/** The same at the operator's request, with an answer. */
export const detectDisplays: Operation<[detected: readonly DetectedDisplay[]]> = (state, moment, detected) => {
  const chosen = projector(detected);
  return {
    ...setDisplays(state, moment, detected),
    say: chosen
      ? `Program output assigned to ${chosen.label}`
      : 'One display detected; plug in another monitor and detect again',
  };
};
