import type { EffectValues } from './builtin-insert.ts';

const MOST_STEPS = 30;

/** What an open editor remembers of one insert. `other`: the side of A/B that isn't heard. */
export type EditorHistory = {
  readonly undo: readonly EffectValues[];
  readonly redo: readonly EffectValues[];
  readonly side: 'A' | 'B';
  readonly other?: EffectValues;
};

export type HistoryMove = { readonly history: EditorHistory; readonly values: EffectValues };

export const noHistory: EditorHistory = { undo: [], redo: [], side: 'A' };

export const recorded = (history: EditorHistory, before: EffectValues): EditorHistory => ({
  ...history,
  undo: [...history.undo, before].slice(-MOST_STEPS),
  redo: [],
});

/** Nothing when there is no step that way. */
export function stepped(history: EditorHistory, way: 'undo' | 'redo', now: EffectValues): HistoryMove | undefined {
  const values = history[way].at(-1);
  const back = way === 'undo' ? 'redo' : 'undo';
  return (
    values && { values, history: { ...history, [way]: history[way].slice(0, -1), [back]: [...history[back], now] } }
  );
}

/** Both sides begin alike, so the first switch isn't heard. */
export const switched = (history: EditorHistory, now: EffectValues): HistoryMove => ({
  values: history.other ?? now,
  history: { ...recorded(history, now), side: history.side === 'A' ? 'B' : 'A', other: now },
});
