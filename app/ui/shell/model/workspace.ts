export const workspaceIds = [
  'live',
  'library',
  'compositor',
  'ai',
  'audio',
  'streaming',
  'lighting',
  'screens',
] as const;

export type WorkspaceId = (typeof workspaceIds)[number];

/** Which workspace is in front, and which panels the operator put away. */
export type WorkspaceState = {
  readonly active: WorkspaceId;
  readonly hiddenTabs: readonly WorkspaceId[];
  readonly hiddenWindows: readonly string[];
  readonly minimizedWindows: readonly string[];
  readonly monitorDockPinned: boolean;
};

export const initialWorkspace: WorkspaceState = {
  active: 'live',
  hiddenTabs: [],
  hiddenWindows: ['live-layers', 'live-text', 'live-wireless', 'live-midi', 'user-uploads'],
  minimizedWindows: [],
  monitorDockPinned: true,
};
