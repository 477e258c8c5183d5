import { useRef, useState } from 'react';
import { sameContent } from '../../../shared/keep.ts';
import type { BuiltinRack } from '../engine/builtin-rack.ts';
import type { EffectValues } from '../model/builtin-insert.ts';
import { type HistoryMove, noHistory, recorded, stepped, switched } from '../model/editor-history.ts';

/** Changes an insert's values, and remembers the way back for as long as its editor is open. */
export function useInsertEditing(rack: BuiltinRack, stripId: string, insertId: string) {
  const [history, setHistory] = useState(noHistory);
  /** One pull of the pointer is one step, however many values it passes. */
  const pull = useRef<'begun' | 'recorded'>(undefined);
  const now = () => rack.chainOf(stripId).find(({ id }) => id === insertId)?.values ?? {};
  const apply = (values: EffectValues) => rack.change(stripId, insertId, (insert) => ({ ...insert, values }));
  const move = (to: HistoryMove | undefined) => {
    if (!to) return;
    setHistory(to.history);
    apply(to.values);
  };
  const letGo = () => {
    pull.current = undefined;
  };

  return {
    history,
    set(changed: EffectValues | undefined): void {
      const before = now();
      const values = { ...before, ...changed };
      if (sameContent(values, before)) return;
      if (pull.current !== 'recorded') setHistory((soFar) => recorded(soFar, before));
      pull.current &&= 'recorded';
      apply(values);
    },
    step: (way: 'undo' | 'redo') => move(stepped(history, way, now())),
    switchSides: () => move(switched(history, now())),
    /** For the editor's root. A knob holds the pointer, so its release comes by here wherever it happens. */
    gestures: {
      onPointerDownCapture() {
        pull.current = 'begun';
      },
      onPointerUp: letGo,
      onLostPointerCapture: letGo,
    },
  };
}
