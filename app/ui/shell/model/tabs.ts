import { type WorkspaceId, type WorkspaceState, workspaceIds } from './workspace.ts';

export const TABS_KEY = 'corvellan-workspace-tabs-v1';

/** Not hidden by the operator, whether or not it is in front. */
export const isTabShown = ({ hiddenTabs }: WorkspaceState, id: WorkspaceId): boolean => !hiddenTabs.includes(id);

/** What can't be read hides nothing, and neither does a list of all. */
export function parseHiddenWorkspaces(stored: unknown): readonly WorkspaceId[] {
  const hidden = Array.isArray(stored) ? workspaceIds.filter((id) => stored.includes(id)) : [];
  return hidden.length === workspaceIds.length ? [] : hidden;
}

/** The last tab stays. */
export function toggleWorkspaceHidden(
  hidden: readonly WorkspaceId[],
  id: WorkspaceId,
  shown: boolean,
): readonly WorkspaceId[] {
  const next = workspaceIds.filter((one) => (one === id ? !shown : hidden.includes(one)));
  return next.length === workspaceIds.length ? hidden : next;
}

/** Those of the console's tabs that the operator has not hidden; the first of them if that would leave none. */
export function shownTabs<Tab extends { readonly id: WorkspaceId }>(
  tabs: readonly Tab[],
  hidden: readonly WorkspaceId[],
): readonly Tab[] {
  const shown = tabs.filter(({ id }) => !hidden.includes(id));
  return shown.length > 0 ? shown : tabs.slice(0, 1);
}

const titles: { readonly [Id in WorkspaceId]?: string } = { screens: 'Screens setup', lighting: 'Lighting workspace' };

export const consoleTitle = ({ active, adminOpen }: WorkspaceState): string =>
  (!adminOpen && titles[active]) || 'Live service console';

/** The lighting desk has the window to itself: nothing of the service's running order stands above it. */
export const isLightingLayout = ({ active, adminOpen }: WorkspaceState): boolean => active === 'lighting' && !adminOpen;
