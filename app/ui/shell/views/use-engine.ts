import { createContext, useContext } from 'react';
import type { Engine, EngineMaker, Engines } from '../engines.ts';

export const EnginesContext = createContext<Engines | null>(null);

export function useEngines(): Engines {
  const engines = useContext(EnginesContext);
  if (!engines) throw new Error('No production above this view');
  return engines;
}

/** The production's engine of that kind. */
export function useEngine<T extends Engine>(make: EngineMaker<T>): T {
  return useEngines().get(make);
}
