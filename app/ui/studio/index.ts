import type { Area } from '../shell/area.ts';

/** Pictures and videos that are made from a description. */
export const studio: Area = {
  name: 'studio',
  undo: {
    workspace: 'ai',
    fields: { library: ['aiPrompt', 'aiKind', 'aiStyle', 'aiSize', 'aiVideoDuration', 'items'] },
  },
};
