import { isRecordOf, isText } from '../../../shared/check.ts';
import { workspacePanels } from '../../panels.ts';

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

/** Where a floating panel stands, as the style texts of its element. */
export type PanelPlacement = {
  readonly id: string;
  readonly left: string;
  readonly top: string;
  readonly width: string;
  readonly height: string;
  readonly zIndex: string;
};

export const isPanelPlacement = isRecordOf<PanelPlacement>({
  id: isText,
  left: isText,
  top: isText,
  width: isText,
  height: isText,
  zIndex: isText,
});

/** Which workspace is in front, and which panels the operator put away or moved. */
export type WorkspaceState = {
  readonly active: WorkspaceId;
  /** The administrator's view stands in front of the active workspace. */
  readonly adminOpen: boolean;
  readonly hiddenTabs: readonly WorkspaceId[];
  readonly hiddenWindows: readonly string[];
  readonly minimizedWindows: readonly string[];
  readonly floatingPanels: boolean;
  readonly panelLayout: readonly PanelPlacement[];
  readonly monitorDockPinned: boolean;
};

export const initialWorkspace: WorkspaceState = {
  active: 'live',
  adminOpen: false,
  hiddenTabs: [],
  hiddenWindows: workspacePanels.filter(({ hiddenAtFirst }) => hiddenAtFirst).map(({ id }) => id),
  minimizedWindows: [],
  floatingPanels: false,
  panelLayout: [],
  monitorDockPinned: true,
};
