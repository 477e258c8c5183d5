import type { State } from '../state.ts';

/** The outside world as an operation sees it: the time, and a source of new identifiers. */
export type Moment = {
  readonly now: number;
  /** `prefix-<ms>-<hex>`; without a prefix a UUID. */
  newId(prefix?: string): string;
};

/**
 * `state` absent: nothing changed. `say`: one sentence for the activity line. `lasting`: the audience has seen it, or the
 * program has found it out by itself. It is no step of Undo, and holds for all earlier states as well.
 */
export type Outcome = { readonly state?: State; readonly say?: string; readonly lasting?: boolean };

/** What an operator does, as a step from the old state to the new one. Pure: no clock, no storage, no page. */
export type Operation<A extends readonly unknown[] = []> = (state: State, moment: Moment, ...args: A) => Outcome;
