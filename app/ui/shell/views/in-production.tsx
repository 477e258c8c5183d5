import type { ReactNode } from 'react';
import type { Production } from '../engine/production.ts';
import { EnginesContext } from './use-engine.ts';
import { ShellContext } from './use-shell.ts';

/** Lets the views in it ask for the production's shell and engines. */
export function InProduction({ production, children }: { production: Production; children: ReactNode }) {
  return (
    <ShellContext value={production.shell}>
      <EnginesContext value={production.engines}>{children}</EnginesContext>
    </ShellContext>
  );
}
