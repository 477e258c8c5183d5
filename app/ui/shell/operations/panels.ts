import { workspacePanels } from '../../panels.ts';
import { isCompositorPanel } from '../model/panels.ts';
import { type Placing, placed, topZOrder } from '../model/placement.ts';
import type { Operation } from '../operation.ts';
import { changeWorkspace } from './workspace.ts';

const labelOf = (id: string): string => workspacePanels.find((panel) => panel.id === id)?.label ?? 'Window';
const without = (ids: readonly string[], id: string) => ids.filter((one) => one !== id);

/** A panel comes back expanded, however it was put away. */
export const hidePanel: Operation<[id: string]> = (state, _, id) => ({
  ...changeWorkspace(state, {
    hiddenWindows: [...new Set([...state.workspace.hiddenWindows, id])],
    minimizedWindows: without(state.workspace.minimizedWindows, id),
  }),
  say: `${labelOf(id)} hidden`,
});

export const restorePanel: Operation<[id: string]> = (state, _, id) => ({
  ...changeWorkspace(state, { hiddenWindows: without(state.workspace.hiddenWindows, id) }),
  say: `${labelOf(id)} restored`,
});

export const toggleMinimizedPanel: Operation<[id: string]> = (state, _, id) => {
  const { minimizedWindows } = state.workspace;
  const expands = minimizedWindows.includes(id);
  return {
    ...changeWorkspace(state, {
      minimizedWindows: expands ? without(minimizedWindows, id) : [...minimizedWindows, id],
    }),
    say: `${labelOf(id)} ${expands ? 'expanded' : 'minimized'}`,
  };
};

export const placePanel: Operation<[id: string, placing: Placing]> = (state, _, id, placing) =>
  changeWorkspace(state, { panelLayout: placed(state.workspace.panelLayout, id, placing) });

export const raisePanel: Operation<[id: string]> = (state, moment, id) =>
  placePanel(state, moment, id, { zIndex: String(topZOrder(state.workspace.panelLayout) + 1) });

/** Docked again, the Compositor's panels forget where they floated. */
export const toggleFloatingPanels: Operation = (state) => {
  const { floatingPanels, panelLayout } = state.workspace;
  return changeWorkspace(state, {
    floatingPanels: !floatingPanels,
    panelLayout: floatingPanels ? panelLayout.filter(({ id }) => !isCompositorPanel(id)) : panelLayout,
  });
};
