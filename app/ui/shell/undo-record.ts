import type { State } from '../state.ts';
import type { Engines } from './engines.ts';
import type { WorkspaceId } from './model/workspace.ts';
import type { Operation } from './operation.ts';

type UndoFields = { readonly [S in keyof State]?: readonly (keyof State[S])[] };

/** Where somebody stands, and the page there: to turn one isn't to go elsewhere. */
export type Place<T = UndoRecord> = { readonly at: T; readonly page: T };

/** What a workspace edits, and so takes back: fields of the state, slice by slice. */
export type UndoRow = {
  readonly workspace: WorkspaceId;
  readonly fields: UndoFields;
  /**
   * Where somebody stands in it. To go elsewhere is no step; but what a step moved goes back with it, unless somebody has
   * gone on since.
   */
  readonly places?: Place<UndoFields>;
  /** Puts into the state what was changed a moment ago, for undo to find. Nothing where all is there. */
  readonly complete?: (engines: Engines) => Promise<void> | undefined;
  /** While this holds, undo and redo are ignored. */
  readonly locked?: (state: State, engines: Engines) => boolean;
  /** What a step takes along that isn't in the state. Hears how that was before it. */
  readonly stepped?: (before: State, engines: Engines) => void;
};

export type UndoRecord = { readonly [S in keyof State]?: Partial<State[S]> };

const slicesOf = (record: UndoFields | UndoRecord) => Object.keys(record) as (keyof State)[];

export function undoRecord(state: State, fields: UndoFields): UndoRecord {
  const part = <S extends keyof State>(slice: S) =>
    Object.fromEntries((fields[slice] ?? []).map((field) => [field, state[slice][field]]));
  return Object.fromEntries(slicesOf(fields).map((slice) => [slice, part(slice)]));
}

export function withUndoRecord(state: State, record: UndoRecord): State {
  const slices = slicesOf(record).map((slice) => [slice, { ...state[slice], ...record[slice] }]);
  return { ...state, ...Object.fromEntries(slices) };
}

export const restoreUndoRecord: Operation<[record: UndoRecord]> = (state, _, record) => ({
  state: withUndoRecord(state, record),
});
