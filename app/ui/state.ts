/*
 * Joins the state types of the areas into the one that engines read as `shell.state` and watch
 * through selectors. It imports types only, so it loads no area at run time.
 */
import type { StudioState } from './ai-studio/model/studio-state.ts';
import type { CompositorState } from './compositor/model/compositor-state.ts';
import type { ControlState } from './control/model/control-state.ts';
import type { LibraryState } from './library/model/library-state.ts';
import type { LightingState } from './lighting/model/lighting-state.ts';
import type { MixerState } from './mixer/model/mixer-state.ts';
import type { OutputState } from './outputs/model/output-channel.ts';
import type { ProgramSlice } from './program/model/program-state.ts';
import type { ProjectState } from './project/model/project-state.ts';
import type { QueueState } from './queue/model/queue-state.ts';
import type { Activity } from './shell/model/activity.ts';
import type { WorkspaceState } from './shell/model/workspace.ts';
import type { StreamingState } from './streaming/model/streaming-state.ts';

/** What each area keeps for the signed-in account. One line an area. */
export interface State {
  /**
   * These keys are also the first half of a StateField: renaming one changes which names compile,
   * while `queue.anything` passes, as the part after the dot is any string.
   */
  readonly activity: Activity;
  readonly workspace: WorkspaceState;
  readonly project: ProjectState;
  readonly queue: QueueState;
  readonly program: ProgramSlice;
  readonly outputs: OutputState;
  readonly library: LibraryState;
  readonly compositor: CompositorState;
  readonly aiStudio: StudioState;
  readonly mixer: MixerState;
  /**
   * followDestinationsWhileLive compares its `destinations` by reference, so an edit must bring a
   * new array to be noticed.
   */
  readonly streaming: StreamingState;
  readonly lighting: LightingState;
  readonly control: ControlState;
}

/** The name of one field of it: `queue.playlists`. */
export type StateField = `${keyof State}.${string}`;
