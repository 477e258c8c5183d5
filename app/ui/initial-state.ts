import { initialStudio } from './ai-studio/model/studio-state.ts';
import { initialCompositor } from './compositor/model/compositor-state.ts';
import { initialControl } from './control/model/control-state.ts';
import { initialLibrary } from './library/model/library-state.ts';
import { initialLighting } from './lighting/model/lighting-state.ts';
import { initialMixer } from './mixer/model/mixer-state.ts';
import { initialOutputs } from './outputs/model/initial.ts';
import { initialProgram } from './program/model/initial.ts';
import { initialProject } from './project/model/project-state.ts';
import { initialQueue } from './queue/model/initial.ts';
import { initialActivity } from './shell/model/activity.ts';
import { initialWorkspace } from './shell/model/workspace.ts';
import type { Moment } from './shell/operation.ts';
import type { State } from './state.ts';
import { initialStreaming } from './streaming/model/streaming-state.ts';

/** What somebody finds who starts for the first time. */
export function initialState({ now, newId }: Moment): State {
  return {
    activity: initialActivity,
    workspace: initialWorkspace,
    project: initialProject,
    queue: initialQueue(),
    program: initialProgram(now),
    outputs: initialOutputs(newId),
    library: initialLibrary(newId),
    aiStudio: initialStudio,
    compositor: initialCompositor,
    mixer: initialMixer,
    streaming: initialStreaming,
    lighting: initialLighting,
    control: initialControl,
  };
}
