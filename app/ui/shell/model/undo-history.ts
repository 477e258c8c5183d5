import { sameContent } from '../../../shared/keep.ts';
import { jsonLength } from './json-text.ts';
import { Clash } from './lay-change.ts';

const MOST_STEPS = 30;
const MOST_CHARACTERS = 32 * 1024 * 1024;

type Steps<T> = {
  /** Oldest first. */
  readonly past: readonly T[];
  /** What was undone last stands last. */
  readonly future: readonly T[];
};

/** The earlier states of one record. It keeps the values themselves: nobody changes them in place. */
export class UndoHistory<T> {
  #present: T;
  #steps: Steps<T> = { past: [], future: [] };
  /** The gesture that made the last change, and how everything stood before it. */
  #lastGroup: { readonly number: number; readonly value: T; readonly steps: Steps<T> } | undefined;

  constructor(initial: T) {
    this.#present = initial;
  }

  get present(): T {
    return this.#present;
  }

  /** Takes the value as the present one without making a step of it. */
  rebase(value: T): void {
    this.#present = value;
    this.#lastGroup = undefined;
  }

  /** Changes every state that it holds, as if it had always been so. */
  amend(change: (value: T) => T): void {
    const amended = ({ past, future }: Steps<T>): Steps<T> => ({ past: past.map(change), future: future.map(change) });
    const group = this.#lastGroup;
    this.#present = change(this.#present);
    this.#steps = amended(this.#steps);
    this.#lastGroup = group && { ...group, value: change(group.value), steps: amended(group.steps) };
  }

  /**
   * Notes a change. One that isn't recorded ends the history: no step leads past it. All changes of a group are one
   * step, and none if they end where they began, as a drag does that is given up.
   */
  observe(value: T, record = true, group?: number): void {
    if (sameContent(value, this.#present)) return;
    if (!record) {
      this.#steps = { past: [], future: [] };
      this.rebase(value);
      return;
    }
    const continued = group !== undefined && group === this.#lastGroup?.number ? this.#lastGroup : undefined;
    const before = continued ?? { value: this.#present, steps: this.#steps };
    this.#steps = sameContent(value, before.value)
      ? before.steps
      : { past: withinLimits([...before.steps.past, before.value]), future: [] };
    this.#present = value;
    this.#lastGroup = group === undefined ? undefined : { ...before, number: group };
  }

  /**
   * Takes over what was changed elsewhere, and lays it into the earlier states with `lay`. The history begins behind the
   * last one that has no place for it.
   */
  adopt(value: T, lay: (earlier: T) => T): void {
    if (sameContent(value, this.#present)) return;
    const laid = (states: readonly T[]): readonly T[] => {
      const kept: T[] = [];
      try {
        for (const state of states.toReversed()) kept.unshift(lay(state));
      } catch (problem) {
        if (!(problem instanceof Clash)) throw problem;
      }
      return kept;
    };
    this.#steps = { past: laid(this.#steps.past), future: laid(this.#steps.future) };
    this.rebase(value);
  }

  /** The state to go back, or forward, to from this one; nothing when there is none. */
  step(value: T, redo = false): T | undefined {
    this.observe(value);
    const { past, future } = this.#steps;
    const wanted = (redo ? future : past).at(-1);
    if (wanted === undefined) return undefined;
    this.#steps = redo
      ? { past: [...past, this.#present], future: future.slice(0, -1) }
      : { past: past.slice(0, -1), future: [...future, this.#present] };
    this.rebase(wanted);
    return wanted;
  }
}

function withinLimits<T>(past: readonly T[]): readonly T[] {
  const kept = past.slice(-MOST_STEPS);
  let characters = kept.reduce((sum, value) => sum + jsonLength(value), 0);
  while (characters > MOST_CHARACTERS) characters -= jsonLength(kept.shift());
  return kept;
}
