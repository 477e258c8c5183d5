import { useState } from 'react';
import { nextSelection, type SelectionModifiers } from '../model/selection.ts';

export type Selection = {
  readonly ids: readonly string[];
  setIds(ids: readonly string[]): void;
  clear(): void;
  all(ids: readonly string[]): void;
  /** A click on one of the `listed` ids. */
  choose(id: string, listed: readonly string[], modifiers: SelectionModifiers): void;
};

type Held = { readonly resetKey: string; readonly ids: readonly string[]; readonly anchor: string };

/** What is selected in a list (a hook). Another account or area, told by `resetKey`, starts with nothing selected. */
export function manageSelection(resetKey: string): Selection {
  const nothing: Held = { resetKey, ids: [], anchor: '' };
  // biome-ignore lint/correctness/useHookAtTopLevel: a hook under the name that the whole program knows it by
  const [held, hold] = useState(nothing);
  const current = held.resetKey === resetKey ? held : nothing;
  const change = (next: (before: Held) => Partial<Held>) =>
    hold((latest) => {
      const before = latest.resetKey === resetKey ? latest : nothing;
      return { ...before, ...next(before) };
    });
  return {
    ids: current.ids,
    setIds: (ids) => change(() => ({ ids })),
    all: (ids) => change(() => ({ ids })),
    clear: () => change(() => ({ ids: [] })),
    choose: (id, listed, modifiers) =>
      change(({ ids, anchor }) => ({
        ids: nextSelection(ids, id, listed, anchor, modifiers),
        anchor: modifiers.shiftKey ? anchor : id,
      })),
  };
}
