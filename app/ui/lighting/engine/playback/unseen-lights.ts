/*
 * Offers the lights' controls to a controller by id, so that they can be worked without their
 * view. An id that `taughtControl` doesn't know gives undefined.
 */
import { type UnseenControl, unseenControls } from '../../../control/engine/unseen-controls.ts';
import type { Area } from '../../../shell/area.ts';
import { playbackControls } from './playback-controls.ts';
import { taughtControl } from './stage-actions.ts';

/** The lights have their hands on the controller also while the operator runs the words. */
export const playUnseen: NonNullable<Area['start']> = (_, __, engines) => {
  const stage = engines.get(playbackControls);
  const { desk } = stage;
  return engines.get(unseenControls).add((id): UnseenControl | undefined => {
    const control = taughtControl(id, desk.show);
    return (
      control && {
        label: control.label,
        kind: control.isFader ? 'continuous' : 'trigger',
        enabled: () => control.isAlwaysThere || desk.state.get().engineEnabled,
        // Controller values of 0 to 127 become 0 to 1: 127 gives 1, and 64 about 0.504.
        apply: (value) => control.run(stage, value / 127, true),
      }
    );
  });
};
