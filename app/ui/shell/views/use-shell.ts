import { createContext, useCallback, useContext, useRef, useSyncExternalStore } from 'react';
import type { State } from '../../state.ts';
import type { Operation } from '../operation.ts';
import type { Shell } from '../shell.ts';

export const ShellContext = createContext<Shell | null>(null);

export function useShell(): Shell {
  const shell = useContext(ShellContext);
  if (!shell) throw new Error('No shell above this view');
  return shell;
}

/** The selected part of the state. Renders again only when that part is another one. */
export function useSelected<T>(select: (state: State) => T): T {
  const shell = useShell();
  const latest = useRef(select);
  latest.current = select;
  const subscribe = useCallback(
    (changed: () => void) => shell.watch((state) => latest.current(state), changed),
    [shell],
  );
  return useSyncExternalStore(subscribe, () => latest.current(shell.state));
}

/** A function that runs the operation, for a button's `onClick`. */
export function useRun<A extends readonly unknown[]>(operation: Operation<A>, ...args: A): () => void {
  const shell = useShell();
  return () => void shell.run(operation, ...args);
}
