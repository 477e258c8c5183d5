import type { WorkspacePanel } from './shell/model/panels.ts';

/** What an operator can put away and bring back. One line a panel, in the order in which they are offered. */
export const workspacePanels: readonly WorkspacePanel[] = [
  { id: 'live-playlist', label: 'Playlist', mode: 'live' },
  { id: 'live-preview', label: 'Preview', mode: 'live', alsoIn: ['library'] },
  { id: 'live-layers', label: 'Layer Stack', mode: 'live', hiddenAtFirst: true },
  { id: 'live-text', label: 'Quick Edit', mode: 'live', hiddenAtFirst: true },
  { id: 'live-wireless', label: 'Wireless Outputs', mode: 'live', hiddenAtFirst: true },
  { id: 'live-midi', label: 'MIDI Control', mode: 'live', hiddenAtFirst: true },

  { id: 'library-content', label: 'Content Library', mode: 'library' },
  { id: 'library-songs', label: 'Song Builder', mode: 'library' },
  { id: 'library-bible', label: 'Bible Tools', mode: 'library' },
  { id: 'library-imports', label: 'Imports', mode: 'library' },

  { id: 'user-uploads', label: 'User Uploads', mode: 'compositor', alsoIn: ['live', 'ai'], hiddenAtFirst: true },
  { id: 'compositor-preview', label: 'Composition Preview', mode: 'compositor' },
  { id: 'compositor-tools', label: 'Add Layer', mode: 'compositor' },
  { id: 'compositor-selected', label: 'Selected Layer', mode: 'compositor' },
  { id: 'compositor-timeline', label: 'Timeline', mode: 'compositor' },

  { id: 'audio-device', label: 'Audio Devices', mode: 'audio' },
  { id: 'audio-mixer', label: 'Mixer', mode: 'audio' },
  { id: 'audio-dsp', label: 'Channel DSP', mode: 'audio' },
  { id: 'audio-master', label: 'Master Bus', mode: 'audio' },
  { id: 'audio-scenes', label: 'Scenes', mode: 'audio' },

  { id: 'streaming-destinations', label: 'Destinations', mode: 'streaming' },
  { id: 'streaming-preview', label: 'Program Preview', mode: 'streaming' },
  { id: 'streaming-control', label: 'Stream Control', mode: 'streaming' },
  { id: 'streaming-health', label: 'Health Monitor', mode: 'streaming', hiddenAtFirst: true },
  { id: 'streaming-encoder', label: 'Encoder Setup', mode: 'streaming', hiddenAtFirst: true },
];
