import { type Check, isListOf, isOneOf, isText } from '../../shared/check.ts';
import type { State } from '../state.ts';
import { workspaceIds } from './model/workspace.ts';
import type { Operation } from './operation.ts';

/** A part of the state by its name in `ProjectData`, the flat record of everything that a production is made of. */
export type ProjectValue = {
  readonly name: string;
  readonly select: (state: State) => unknown;
  /** The state with the value in it; nothing when the value can't be read. */
  readonly apply: (state: State, stored: unknown) => State | undefined;
};

export type ProjectData = Readonly<Record<string, unknown>>;

export function projectValue<S extends keyof State, F extends keyof State[S] & string>(
  slice: S,
  field: F,
  check: Check<State[S][F]>,
  name: string = field,
): ProjectValue {
  return {
    name,
    select: (state) => state[slice][field],
    apply: (state, stored) => (check(stored) ? { ...state, [slice]: { ...state[slice], [field]: stored } } : undefined),
  };
}

export function currentProjectData(state: State, values: readonly ProjectValue[]): ProjectData {
  return Object.fromEntries(values.map(({ name, select }) => [name, select(state)]));
}

/** The state with all that can be read of the data. */
export function withProjectData(state: State, values: readonly ProjectValue[], data: ProjectData): State {
  return values.reduce((current, { name, apply }) => apply(current, data[name]) ?? current, state);
}

/** Puts a whole production in place of the present one. `showRecall`: the operator stays where he is. */
export const applyProjectData: Operation<
  [values: readonly ProjectValue[], data: ProjectData, options?: { readonly showRecall?: boolean }]
> = (state, _, values, data, { showRecall = false } = {}) => {
  const applied = withProjectData(state, values, data);
  return {
    state: {
      ...applied,
      workspace: { ...applied.workspace, active: showRecall ? state.workspace.active : applied.workspace.active },
      program: {
        ...applied.program,
        liveTabMode: showRecall ? state.program.liveTabMode : applied.program.liveTabMode,
        // The next TAKE goes through in any case.
        lastTake: null,
      },
    },
  };
};

export const workspaceProject: readonly ProjectValue[] = [
  projectValue('workspace', 'active', isOneOf(workspaceIds), 'workspaceMode'),
  projectValue('workspace', 'hiddenWindows', isListOf(isText)),
  projectValue('workspace', 'minimizedWindows', isListOf(isText)),
];
