import type { State } from '../state.ts';
import type { Engines } from './engines.ts';
import type { WorkspaceId } from './model/workspace.ts';
import type { Operation } from './operation.ts';

type UndoFields = { readonly [S in keyof State]?: readonly (keyof State[S])[] };

/** What a workspace edits, and so takes back: fields of the state, slice by slice. */
export type UndoRow = {
  readonly workspace: WorkspaceId;
  readonly fields: UndoFields;
  /** For a field that others edit too: the state with this workspace's part of it alone, and that part put back. */
  readonly part?: { own(state: State): State; into(state: State, own: State): State };
  /**
   * Where somebody stands in it. To go elsewhere is no step; but what a step moved goes back with it, unless somebody has
   * gone on since.
   */
  readonly places?: UndoFields;
  /** Other workspaces edit these fields too: what they change stays, and ends only the steps that had changed the same. */
  readonly isShared?: true;
  /** Puts into the state what was changed a moment ago, for undo to find. Nothing where all is there. */
  readonly complete?: (engines: Engines) => Promise<void> | undefined;
  /** While this holds, undo and redo are ignored. */
  readonly locked?: (state: State, engines: Engines) => boolean;
  /** What a step takes along that isn't in the state. Hears how that was before it. */
  readonly stepped?: (before: State, engines: Engines) => void;
};

export type UndoRecord = { readonly [S in keyof State]?: Partial<State[S]> };

const slicesOf = (record: UndoFields | UndoRecord) => Object.keys(record) as (keyof State)[];

type Edited = Pick<UndoRow, 'fields' | 'part'>;

export function undoRecord(state: State, { fields, part }: Edited): UndoRecord {
  const own = part?.own(state) ?? state;
  const valuesOf = <S extends keyof State>(slice: S) =>
    Object.fromEntries((fields[slice] ?? []).map((field) => [field, own[slice][field]]));
  return Object.fromEntries(slicesOf(fields).map((slice) => [slice, valuesOf(slice)]));
}

export function withUndoRecord(state: State, record: UndoRecord, { part }: Pick<Edited, 'part'> = {}): State {
  const slices = slicesOf(record).map((slice) => [slice, { ...state[slice], ...record[slice] }]);
  const own = { ...state, ...Object.fromEntries(slices) };
  return part?.into(state, own) ?? own;
}

export const restoreUndoRecord: Operation<[record: UndoRecord, row?: Pick<Edited, 'part'>]> = (
  state,
  _,
  record,
  row,
) => ({ state: withUndoRecord(state, record, row) });
