import { keep, sameContent } from '../../../shared/keep.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { State } from '../../state.ts';
import type { Engine, EngineMaker, Engines } from '../engines.ts';
import { withChange } from '../model/lay-change.ts';
import { UndoHistory } from '../model/undo-history.ts';
import type { WorkspaceId } from '../model/workspace.ts';
import type { Operation } from '../operation.ts';
import type { Shell } from '../shell.ts';
import { restoreUndoRecord, type UndoRecord, type UndoRow, undoRecord, withUndoRecord } from '../undo-record.ts';
import { sentenceOf } from './sentence-of.ts';

/** A record that a workspace edits, wherever it is held. */
export type Undoable<T> = {
  readonly workspace: WorkspaceId;
  /** `null` while there is nothing to edit yet. */
  read(): T | null;
  /** Calls the listener whenever the record may have changed. Ends with the returned function. */
  subscribe(listener: () => void): () => void;
  restore(value: T): void | Promise<void>;
  locked?(): boolean;
  /** What another workspace changes is laid into the earlier states. Else it ends the history. */
  readonly isShared?: boolean | undefined;
  /** What the change that was just heard of was called, if anybody said it. */
  called?(): string | undefined;
  /** Where somebody stands in the record, and how to go back there. */
  readonly place?: { read(): UndoRecord; restore(place: UndoRecord): void };
};

/** How a state of the history came about. */
type Change = {
  readonly called: string | undefined;
  readonly gesture: number | undefined;
  /** Where somebody stood before it and after it. */
  readonly from: UndoRecord | undefined;
  readonly to: UndoRecord | undefined;
};

export type TrackedUndo<T> = {
  undo(redo?: boolean): Promise<void>;
  /** Before a change whose undoing needs more than the record shows: the fuller record to come back to. */
  checkpoint(value: T): void;
  /** Changes every state of the history, and makes no step. */
  amend(change: (value: T) => T): void;
  end(): void;
};

/** Undo and redo of every workspace, each for itself. They last as long as the account is signed in. */
export class WorkspaceUndo implements Engine {
  readonly #shell: Shell;
  readonly #stopWatching: () => void;
  readonly #ofAreas = new Map<
    WorkspaceId,
    TrackedUndo<UndoRecord> & Pick<UndoRow, 'fields' | 'part'> & { complete(): Promise<void> | undefined }
  >();
  /** For each history, what begins it anew. */
  readonly #restarts = new Set<() => void>();
  #gestures = 0;
  #gesture: number | undefined;
  /** What the last undo waits for, or has waited for. */
  #completing: Promise<void> | undefined;

  constructor(shell: Shell, engines: Engines) {
    this.#shell = shell;
    for (const { undo: row } of engines.areas) {
      if (!row) continue;
      const complete = () => row.complete?.(engines);
      this.#ofAreas.set(row.workspace, { ...this.#trackRow(row, engines), complete });
    }
    this.#stopWatching = shell.watchLasting((redo) => this.#lasts(redo));
  }

  /** The pull that lasts, for histories that are kept elsewhere. */
  get gesture(): number | undefined {
    return this.#gesture;
  }

  /** Whatever changes until the returned function is called is one step. A gesture that was begun before goes on. */
  beginGesture(gesture = ++this.#gestures): () => void {
    this.#gesture = gesture;
    return () => {
      if (this.#gesture === gesture) this.#gesture = undefined;
    };
  }

  /** Runs what the program has found out by itself: it is no step, and none takes it back. */
  amend(finding: Operation): void {
    this.#shell.run((state, moment) => ({ ...finding(state, moment), lasting: true }));
  }

  /** Of the workspace in front. Behind the administrator's panels nothing changes unseen. */
  async undo(redo = false): Promise<void> {
    if (this.#shell.state.workspace.adminOpen) return;
    const area = this.#ofAreas.get(this.#shell.state.workspace.active);
    // A redo would be lost over what it completes, and also if it overtook the undo before it.
    if (!redo) this.#completing = area?.complete();
    if (this.#completing) await this.#completing;
    await area?.undo(redo);
  }

  /** Another project is in place: no step may bring a part of the last one into it. */
  forgetAll(): void {
    for (const restart of this.#restarts) restart();
  }

  /** A history for the record. What changes it while another workspace is in front can't be undone from this one. */
  trackWorkspaceUndo<T extends object>(subject: Undoable<T>): TrackedUndo<T> {
    const shell = this.#shell;
    let history: UndoHistory<T> | undefined;
    let restoring = false;
    const changes = new WeakMap<T, Change | undefined>();
    let place = subject.place?.read();

    const adopt = (steps: UndoHistory<T>, value: T): void => {
      const { present } = steps;
      const lay = (earlier: T): T => {
        const laid = withChange(earlier, present, value);
        changes.set(laid, changes.get(earlier));
        return laid;
      };
      steps.adopt(value, lay);
      changes.set(steps.present, changes.get(present));
    };
    const notice = (): void => {
      const value = subject.read();
      const called = subject.called?.();
      const from = place;
      place = subject.place?.read();
      if (value === null) history = undefined;
      else if (!history) history = new UndoHistory(value);
      else if (!restoring) {
        const { present } = history;
        const isInFront = shell.state.workspace.active === subject.workspace;
        if (subject.isShared && !isInFront) {
          adopt(history, value);
          return;
        }
        history.observe(value, isInFront, this.#gesture);
        if (history.present === present) return;
        const gesture = this.#gesture;
        const earlier = changes.get(present);
        const goesOn = gesture !== undefined && earlier?.gesture === gesture;
        changes.set(history.present, { called, gesture, from: goesOn ? earlier.from : from, to: place });
      }
    };
    const undo = async (redo = false): Promise<void> => {
      const current = subject.read();
      if (restoring || current === null || subject.locked?.()) return;
      const undone = history && changes.get(history.present);
      const wanted = history?.step(current, redo);
      if (wanted === undefined) return;
      const change = redo ? changes.get(wanted) : undone;
      const [from, to] = redo ? [change?.from, change?.to] : [change?.to, change?.from];
      const hasStayed = sameContent(subject.place?.read(), from);
      restoring = true;
      try {
        // Waiting for a restore that is done already would hide the next change of the same tick.
        const pending = subject.restore(wanted);
        if (pending) await pending;
        if (to && hasStayed) subject.place?.restore(to);
        // What the record's owner made of the value is no change of the operator's: redo stays possible.
        const present = subject.read() ?? wanted;
        changes.set(present, changes.get(wanted));
        history?.rebase(present);
        if (change?.called) shell.say(`${redo ? 'Redone' : 'Undone'}: ${change.called}`);
      } catch (problem) {
        history?.step(wanted, !redo);
        shell.say(sentenceOf(problem, redo ? 'Redo failed' : 'Undo failed'));
      } finally {
        restoring = false;
      }
    };
    const restart = (): void => {
      history = undefined;
      notice();
    };
    restart();
    this.#restarts.add(restart);
    const unsubscribe = subject.subscribe(notice);
    const end = (): void => {
      this.#restarts.delete(restart);
      unsubscribe();
    };
    return { undo, checkpoint: (value) => history?.rebase(value), amend: (change) => history?.amend(change), end };
  }

  close(): void {
    this.#stopWatching();
    for (const { end } of this.#ofAreas.values()) end();
  }

  /** What lasts is done to the earlier states too, as far as they have what it is about. */
  #lasts(redo: (earlier: State) => State): void {
    const { state } = this.#shell;
    for (const { amend, ...row } of this.#ofAreas.values()) {
      amend((record) => {
        try {
          return keep(record, undoRecord(redo(withUndoRecord(state, record, row)), row));
        } catch (problem) {
          if (problem instanceof Refusal) return record;
          throw problem;
        }
      });
    }
  }

  #trackRow({ workspace, fields, part, places, isShared, locked, stepped }: UndoRow, engines: Engines) {
    const shell = this.#shell;
    let said = shell.state.activity;
    const tracked = this.trackWorkspaceUndo({
      workspace,
      isShared,
      called() {
        const before = said;
        said = shell.state.activity;
        return said === before ? undefined : said.latest;
      },
      read: () => undoRecord(shell.state, { fields, part }),
      subscribe: (listener) => shell.watch((state) => state, listener),
      restore(record) {
        const before = shell.state;
        shell.run(restoreUndoRecord, record, { part });
        stepped?.(before, engines);
      },
      locked: () => locked?.(shell.state, engines) ?? false,
      place: places && {
        read: () => undoRecord(shell.state, { fields: places }),
        restore: (place) => void shell.run(restoreUndoRecord, place),
      },
    });
    return { ...tracked, fields, part };
  }
}

export const workspaceUndo: EngineMaker<WorkspaceUndo> = (shell, _, engines) => new WorkspaceUndo(shell, engines);
