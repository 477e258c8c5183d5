import { type RefObject, useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react';
import { keyboard } from '../engine/keyboard.ts';
import { useEngine } from './use-engine.ts';
import { useSignal } from './use-signal.ts';

/**
 * What the panel shows now; while somebody writes in it, what it showed when they began. For whatever decides that a
 * field is there, or what it is a field of: phones, pads and snapshots change that at any moment.
 */
export function useWhileWriting<T>(panel: string, latest: T): T {
  const { panel: written } = useEngine(keyboard);
  const isWriting = useSyncExternalStore(written.subscribe, () => written.get() === panel);
  const [kept, keep] = useState({ shown: latest });
  if (!isWriting && !Object.is(kept.shown, latest)) keep({ shown: latest });
  return isWriting ? kept.shown : latest;
}

/** For the `ref` of a field that takes the caret, behind its last letter, when the operator asks to write there. */
export function useCaret<T extends HTMLInputElement | HTMLTextAreaElement>(name: string): RefObject<T | null> {
  const field = useRef<T>(null);
  const { wanted } = useEngine(keyboard);
  const isWanted = useSignal(wanted) === name;
  useEffect(() => {
    const asked = field.current;
    if (!isWanted || !asked) return;
    wanted.set(undefined);
    // After the menu that it was asked for in has given the focus back.
    queueMicrotask(() => {
      asked.focus();
      asked.setSelectionRange(asked.value.length, asked.value.length);
    });
  });
  return field;
}

/** Puts the caret into the field of that name, as soon as it is there. Only for a press at this desk. */
export function useAskForCaret(name: string): () => void {
  const { wanted } = useEngine(keyboard);
  return useCallback(() => wanted.set(name), [wanted, name]);
}
