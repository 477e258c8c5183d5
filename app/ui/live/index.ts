import { PreviewProgramToolbar } from '../program/views/toolbar.tsx';
import type { Area } from '../shell/area.ts';
import { LiveControls } from './views/live-controls.tsx';

export const live: Area = {
  name: 'live',
  undo: {
    workspace: 'live',
    fields: {
      queue: ['playlists', 'layerStack'],
      program: ['liveLayerDraftLayers', 'textFormat', 'liveBackgroundSelection', 'previewMasterEffects'],
    },
  },
  workspace: { id: 'live', tab: 'Live', load: () => import('./views/live-workspace.tsx') },
  controls: LiveControls,
  dock: { workspaces: ['live', 'library'], panel: 'live-preview', view: PreviewProgramToolbar },
};
