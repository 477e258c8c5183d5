import type { State } from '../../state.ts';
import type { Place } from '../model/trouble.ts';
import type { WorkspaceId, WorkspaceState } from '../model/workspace.ts';
import type { Operation, Outcome } from '../operation.ts';

export const changeWorkspace = (state: State, part: Partial<WorkspaceState>): Outcome => ({
  state: { ...state, workspace: { ...state.workspace, ...part } },
});

export const openWorkspace: Operation<[id: WorkspaceId, tab: string]> = (state, _, id, tab) => ({
  ...changeWorkspace(state, { active: id, adminOpen: false }),
  say: `${tab} workspace opened`,
});

/** Also where its tab or its panel was put away. */
export const openPlace: Operation<[place: Place, tab: string]> = (state, _, { workspace: active, panel }, tab) => {
  const { hiddenTabs, hiddenWindows, minimizedWindows } = state.workspace;
  return {
    ...changeWorkspace(state, {
      active,
      adminOpen: false,
      hiddenTabs: hiddenTabs.filter((id) => id !== active),
      hiddenWindows: hiddenWindows.filter((id) => id !== panel),
      minimizedWindows: minimizedWindows.filter((id) => id !== panel),
    }),
    say: `${tab} workspace opened`,
  };
};

export const openAdminControls: Operation = (state) => changeWorkspace(state, { adminOpen: true });

export const pinMonitors: Operation<[pinned: boolean]> = (state, _, monitorDockPinned) =>
  changeWorkspace(state, { monitorDockPinned });
