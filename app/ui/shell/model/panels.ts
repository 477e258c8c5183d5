import { workspacePanels } from '../../panels.ts';
import type { WorkspaceId, WorkspaceState } from './workspace.ts';

/** A panel that can be put away and brought back. */
export type WorkspacePanel = {
  readonly id: string;
  readonly label: string;
  /** The workspace that shows it. */
  readonly mode: WorkspaceId;
  /** Others that show it too. */
  readonly alsoIn?: readonly WorkspaceId[];
  /** Until a new operator asks for it. */
  readonly hiddenAtFirst?: true;
};

export const panelsIn = (workspace: WorkspaceId): readonly WorkspacePanel[] =>
  workspacePanels.filter(({ mode, alsoIn }) => mode === workspace || alsoIn?.includes(workspace));

export const isCompositorPanel = (id: string): boolean => panelsIn('compositor').some((panel) => panel.id === id);

/** Where monitors belong: the workspaces that use them, and the panel that puts them away. */
export type DockPlace = { readonly workspaces: readonly WorkspaceId[]; readonly panel: string };

export const arePanelsFloating = ({ floatingPanels, active }: WorkspaceState): boolean =>
  floatingPanels && active === 'compositor';

/** Floating panels would cover a pinned picture, so it floats with them. */
export const areMonitorsPinned = (workspace: WorkspaceState): boolean =>
  workspace.monitorDockPinned && !arePanelsFloating(workspace);

export function isDockOnTop(workspace: WorkspaceState, { workspaces, panel }: DockPlace): boolean {
  return (
    areMonitorsPinned(workspace) &&
    !workspace.adminOpen &&
    workspaces.includes(workspace.active) &&
    !workspace.hiddenWindows.includes(panel) &&
    !workspace.minimizedWindows.includes(panel)
  );
}
