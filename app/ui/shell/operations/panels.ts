import { workspacePanels } from '../model/panels.ts';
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
