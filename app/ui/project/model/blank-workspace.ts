import { defaultMixerLayout } from '../../mixer/model/default-layout.ts';
import { defaultAudioMaster } from '../../mixer/model/master.ts';
import { defaultMasterEffects } from '../../program/model/effects.ts';
import { starterSong } from '../../queue/model/starter.ts';
import type { ProjectData } from '../../shell/model/project-keys.ts';
import { defaultStreamAudioSettings } from '../../streaming/model/stream-audio.ts';
import type { WorkspaceSection } from './workspace-section.ts';

/** The workspace of a new project: empty, with the library, keys, pads, devices, destinations and looks that are here. */
export function blankWorkspace(
  { core, settings }: WorkspaceSection,
  newId: (prefix?: string) => string,
): WorkspaceSection {
  const { channels } = defaultMixerLayout(() => newId());
  return {
    core: { ...core, ...emptyProduction(newId('playlist'), newId('cue')) },
    audio: {
      channels,
      master: defaultAudioMaster,
      scenes: [],
      processing: defaultStreamAudioSettings,
      running: false,
      stereoActive: false,
    },
    settings: {
      ...settings,
      selectedAudioChannelId: channels[0]?.id,
      audioSceneName: '',
      quickEditTarget: { type: 'cue' },
      librarySearch: '',
      titleTemplateSearch: '',
      showLayerTypePicker: true,
      editingSongItemId: null,
    },
    panelLayout: [],
  };
}

function emptyProduction(playlistId: string, cueId: string): ProjectData {
  return {
    previewMasterEffects: defaultMasterEffects,
    programMasterEffects: defaultMasterEffects,
    activePlaylistId: playlistId,
    playlists: [{ id: playlistId, name: 'Service', cues: [] }],
    selectedCueId: cueId,
    selectedProjectId: '',
    activeLibraryFolder: 'All',
    activeLibrary: 'song',
    lastSelectedCue: null,
    hiddenWindows: ['live-layers', 'live-wireless', 'live-midi'],
    minimizedWindows: [],
    floatingPanels: false,
    liveBackgroundCategory: 'Shared Gallery',
    onProgramBackground: null,
    liveTabMode: 'playlist',
    compositeLayers: [],
    layers: [],
    liveLayerDraftLayers: [],
    liveLayerProgramLayers: [],
    compositionName: 'Untitled project',
    compositionTime: 0,
    compositionPlaying: false,
    compositionLooping: false,
    selectedCompositeLayerId: '',
    liveCue: { ...starterSong, id: cueId, title: '', content: '', reference: '', label: '' },
    liveSongLineOffset: 0,
    selectedSongLineOffset: 0,
    blackout: false,
    graphicsCleared: true,
    workspaceMode: 'live',
  };
}
