/*
 * Registers the AI Studio with the shell: its workspace, its note among the tabs and the library
 * fields that undo covers. The view is imported only when `load` is called.
 */
import type { Area } from '../shell/area.ts';
import { PausedJobsNote } from './views/paused-jobs-note.tsx';

/** Pictures and videos that are made from a description. */
export const aiStudio: Area = {
  name: 'ai-studio',
  workspace: { id: 'ai', tab: 'AI Studio', load: () => import('./views/studio-workspace.tsx') },
  slots: { 'tab-notes': PausedJobsNote },
  undo: {
    workspace: 'ai',
    fields: { library: ['aiPrompt', 'aiKind', 'aiStyle', 'aiSize', 'aiVideoDuration', 'items'] },
    // Undo is locked while a generation runs.
    locked: ({ aiStudio }) => aiStudio.aiBusy,
  },
};
