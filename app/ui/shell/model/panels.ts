import type { WorkspaceId, WorkspaceState } from './workspace.ts';

/** A panel that can be put away and brought back. */
export type WorkspacePanel = {
  readonly id: string;
  readonly label: string;
  /** The workspace that shows it. */
  readonly mode: WorkspaceId;
};

const panelsOf = (mode: WorkspaceId, labels: Readonly<Record<string, string>>): readonly WorkspacePanel[] =>
  Object.entries(labels).map(([id, label]) => ({ id, label, mode }));

/** In the order in which they are offered for bringing back. */
export const workspacePanels: readonly WorkspacePanel[] = [
  ...panelsOf('live', {
    'live-playlist': 'Playlist',
    'live-preview': 'Preview',
    'live-layers': 'Layer Stack',
    'live-text': 'Quick Edit',
    'live-wireless': 'Wireless Outputs',
    'live-midi': 'MIDI Control',
  }),
  ...panelsOf('library', {
    'library-content': 'Content Library',
    'library-songs': 'Song Builder',
    'library-bible': 'Bible Tools',
    'library-imports': 'Imports',
  }),
  ...panelsOf('compositor', {
    'user-uploads': 'User Uploads',
    'compositor-preview': 'Composition Preview',
    'compositor-tools': 'Add Layer',
    'compositor-selected': 'Selected Layer',
    'compositor-timeline': 'Timeline',
  }),
  ...panelsOf('audio', {
    'audio-device': 'Audio Devices',
    'audio-mixer': 'Mixer',
    'audio-dsp': 'Channel DSP',
    'audio-master': 'Master Bus',
    'audio-scenes': 'Scenes',
  }),
  ...panelsOf('streaming', {
    'streaming-destinations': 'Destinations',
    'streaming-preview': 'Program Preview',
    'streaming-control': 'Stream Control',
    'streaming-health': 'Health Monitor',
    'streaming-encoder': 'Encoder Setup',
  }),
];

/** Panels that another workspace shows too. */
const borrowed: { readonly [Id in WorkspaceId]?: string } = {
  live: 'user-uploads',
  library: 'live-preview',
  ai: 'user-uploads',
};

export const panelsIn = (workspace: WorkspaceId): readonly WorkspacePanel[] =>
  workspacePanels.filter(({ id, mode }) => mode === workspace || id === borrowed[workspace]);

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
