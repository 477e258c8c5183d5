import type { OutputState } from './outputs/model/output-channel.ts';
import type { ProgramSlice } from './program/model/program-state.ts';
import type { QueueState } from './queue/model/queue-state.ts';
import type { Activity } from './shell/model/activity.ts';
import type { ProjectState } from './shell/model/project-state.ts';
import type { WorkspaceState } from './shell/model/workspace.ts';

/** What each area keeps for the signed-in account. One line an area. */
export interface State {
  readonly activity: Activity;
  readonly workspace: WorkspaceState;
  readonly project: ProjectState;
  readonly queue: QueueState;
  readonly program: ProgramSlice;
  readonly outputs: OutputState;
}
