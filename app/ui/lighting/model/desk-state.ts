import {
  defaultConsoleWorkspace,
  groupLevelsOf,
  type LightingWorkspaceState,
} from '../../../shared/lighting/console-workspace.ts';
import { type LightingShow, newLightingShow } from '../../../shared/lighting/show.ts';
import { fittedLook } from '../../../shared/lighting/validate-show.ts';

/** How the lighting console stands. Show and workspace are stored together; the rest ends with the page. */
export type DeskState = {
  readonly show: LightingShow;
  readonly workspace: LightingWorkspaceState;
  readonly engineEnabled: boolean;
  /** The standing choice "Output On when ready". */
  readonly outputWanted: boolean;
  /** The stored show can't be read. Nothing is written until the operator has said what becomes of it. */
  readonly recoveryNeeded: boolean;
  /** Oldest first. */
  readonly undoStack: readonly LightingShow[];
  readonly redoStack: readonly LightingShow[];
  /** The pull that made the last step. */
  readonly lastGesture: number | undefined;
  /** The light that was last clicked without Shift. */
  readonly selectionAnchor: string;
  /** Rises when a snapshot has rewritten the draft of "Add Lights". */
  readonly setupDraftRevision: number;
};

const MOST_UNDO_STEPS = 50;

const customProfileText = JSON.stringify(
  {
    id: 'custom-profile',
    name: 'Custom dimmer',
    footprint: 1,
    virtualIntensity: false,
    channels: [{ attribute: 'intensity', coarse: 1, home: 0 }],
  },
  null,
  2,
);

export const withProfileText = (workspace: LightingWorkspaceState): LightingWorkspaceState => ({
  ...workspace,
  profileJson: workspace.profileJson || customProfileText,
});

/** No step leads back into another setup. */
export const withoutSteps = { undoStack: [], redoStack: [], lastGesture: undefined } satisfies Partial<DeskState>;

export const newDesk = (outputWanted: boolean): DeskState => ({
  show: newLightingShow(),
  workspace: withProfileText(defaultConsoleWorkspace()),
  engineEnabled: false,
  outputWanted,
  recoveryNeeded: false,
  ...withoutSteps,
  selectionAnchor: '',
  setupDraftRevision: 0,
});

export const groupLabel = (group: string): string => group || 'Ungrouped';

/** The workspace without what the show no longer has: one level of a vanished group would refuse every project save. */
export function fittedWorkspace(workspace: LightingWorkspaceState, show: LightingShow): LightingWorkspaceState {
  const ids = new Set(show.fixtures.map(({ id }) => id));
  const hasProfile = show.profiles.some(({ id }) => id === workspace.profileId);
  return {
    ...workspace,
    selected: workspace.selected.filter((id) => ids.has(id)),
    programmer: fittedLook(show, workspace.programmer),
    groupLevels: groupLevelsOf(show, workspace.groupLevels),
    profileId: hasProfile ? workspace.profileId : (show.profiles[0]?.id ?? ''),
  };
}

/** Scenes stand in the Programmer, and the Profile Editor has a tab only for those who asked for it. */
export function withShownSection(workspace: LightingWorkspaceState): LightingWorkspaceState {
  if (workspace.section === 'Scenes') return { ...workspace, section: 'Programmer' };
  return workspace.section === 'Profile Editor' && !workspace.advanced
    ? { ...workspace, section: 'Live Console' }
    : workspace;
}

/**
 * The show as one more step of the history. All that one pull of the pointer or of a fader changes is one step, and what
 * changed nothing is none: Undo would stand still there.
 */
export const withStep = (desk: DeskState, show: LightingShow, gesture?: number): DeskState =>
  show === desk.show
    ? desk
    : {
        ...desk,
        show,
        undoStack:
          gesture !== undefined && gesture === desk.lastGesture
            ? desk.undoStack
            : [...desk.undoStack, desk.show].slice(-MOST_UNDO_STEPS),
        redoStack: [],
        lastGesture: gesture,
      };

export function undone(desk: DeskState): DeskState {
  const show = desk.undoStack.at(-1);
  if (!show) return desk;
  return {
    ...desk,
    show,
    undoStack: desk.undoStack.slice(0, -1),
    redoStack: [...desk.redoStack, desk.show],
    lastGesture: undefined,
  };
}

export function redone(desk: DeskState): DeskState {
  const show = desk.redoStack.at(-1);
  return show ? { ...withStep(desk, show), redoStack: desk.redoStack.slice(0, -1) } : desk;
}
