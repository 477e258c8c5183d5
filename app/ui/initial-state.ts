import { initialOutputs } from './outputs/model/initial.ts';
import { initialProgram } from './program/model/initial.ts';
import { initialQueue } from './queue/model/initial.ts';
import { initialActivity } from './shell/model/activity.ts';
import { initialProject } from './shell/model/project-state.ts';
import { initialWorkspace } from './shell/model/workspace.ts';
import type { Moment } from './shell/operation.ts';
import type { State } from './state.ts';

/** What somebody finds who starts for the first time. */
export function initialState({ now, newId }: Moment): State {
  return {
    activity: initialActivity,
    workspace: initialWorkspace,
    project: initialProject,
    queue: initialQueue(),
    program: initialProgram(now),
    outputs: initialOutputs(newId),
  };
}
