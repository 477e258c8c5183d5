import { Endings } from '../../shared/endings.ts';
import { lazyView } from '../kit/lazy-view.ts';
import { endUnusedCaptures } from '../program/engine/end-unused-captures.ts';
import { tellOfLostCaptures } from '../program/engine/tell-of-lost-captures.ts';
import { placesInPlaylists } from '../queue/model/playlists.ts';
import type { Area } from '../shell/area.ts';
import { screenCaptures } from '../video/engine/screen-captures.ts';
import { LiveControls } from './views/live-controls.tsx';
import { TimelineQuickEdit } from './views/quick-edit/timeline-quick-edit.tsx';
import { PreviewProgramToolbar } from './views/toolbar.tsx';

export const live: Area = {
  name: 'live',
  undo: {
    workspace: 'live',
    fields: {
      queue: ['playlists', 'layerStack'],
      program: [
        'liveLayerDraftLayers',
        'liveLayerDuration',
        'textFormat',
        'liveBackgroundSelection',
        'cameraLooks',
        'previewMasterEffects',
      ],
    },
    places: placesInPlaylists,
  },
  workspace: {
    id: 'live',
    tab: 'Live',
    load: () => import('./views/live-workspace.tsx'),
    isBesideMonitors: ({ hiddenWindows }) => !hiddenWindows.includes('live-playlist'),
  },
  controls: LiveControls,
  slots: {
    'library-output': lazyView(() => import('./views/library-output.tsx')),
    'compositor-panels': TimelineQuickEdit,
  },
  start(shell, _, engines) {
    return new Endings([tellOfLostCaptures(screenCaptures, engines), endUnusedCaptures(shell, screenCaptures)]).end;
  },
  dock: { workspaces: ['live', 'library'], panel: 'live-preview', view: PreviewProgramToolbar },
};
