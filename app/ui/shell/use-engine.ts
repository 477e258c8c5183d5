import { createContext, useContext } from 'react';
import type { Engine, EngineMaker, Engines } from './engines.ts';

export const EnginesContext = createContext<Engines | null>(null);

/** The production's engine of that kind. */
export function useEngine<T extends Engine>(make: EngineMaker<T>): T {
  const engines = useContext(EnginesContext);
  if (!engines) throw new Error('No production above this view');
  return engines.get(make);
}
