import { useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';

export type Draft<T> = {
  /** Hands the change over at once, and drops none that waits: it builds on it. */
  readonly commit: (change: (value: T) => T) => void;
  /** A step of a drag: only the newest is handed over, with the next frame. */
  readonly drag: (change: (value: T) => T) => void;
  /** What waits is not handed over. */
  readonly drop: () => void;
};

/** Edits of a value whose every change is dear to draw. One that waits when the view goes is handed over then. */
export function useDraft<T>(value: T, onChange: (value: T) => void): Draft<T> {
  const latest = useRef({ value, onChange });
  latest.current = { value, onChange };
  const waiting = useRef<{ readonly value: T; readonly frame: number }>(undefined);

  const current = (): T => (waiting.current ?? latest.current).value;
  const drop = (): void => {
    if (waiting.current) cancelAnimationFrame(waiting.current.frame);
    waiting.current = undefined;
  };
  const commit = (change: (value: T) => T): void => {
    const next = change(current());
    drop();
    latest.current.onChange(next);
  };
  const flush = (): void => {
    if (waiting.current) commit((same) => same);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads only what is kept in refs
  useEffect(() => flush, []);

  /** What follows the frame builds on what it handed over. */
  const flushFrame = (): void => flushSync(flush);

  return {
    commit,
    drop,
    drag(change) {
      waiting.current = {
        value: change(current()),
        frame: waiting.current?.frame ?? requestAnimationFrame(flushFrame),
      };
    },
  };
}
