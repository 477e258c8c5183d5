import type { State } from '../../state.ts';
import type { WorkspaceId, WorkspaceState } from '../model/workspace.ts';
import type { Operation, Outcome } from '../operation.ts';

export const changeWorkspace = (state: State, part: Partial<WorkspaceState>): Outcome => ({
  state: { ...state, workspace: { ...state.workspace, ...part } },
});

export const openWorkspace: Operation<[id: WorkspaceId, tab: string]> = (state, _, id, tab) => ({
  ...changeWorkspace(state, { active: id, adminOpen: false }),
  say: `${tab} workspace opened`,
});

export const openAdminControls: Operation = (state) => changeWorkspace(state, { adminOpen: true });

export const pinMonitors: Operation<[pinned: boolean]> = (state, _, monitorDockPinned) =>
  changeWorkspace(state, { monitorDockPinned });
