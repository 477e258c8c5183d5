import type { ReactNode } from 'react';
import { initialState } from '../initial-state.ts';
import type { Area } from '../shell/area.ts';
import { createMemoryStore } from '../shell/engine/memory-storage.ts';
import type { Services } from '../shell/services.ts';
import type { Shell } from '../shell/shell.ts';
import { WorkspaceShell } from '../shell/views/workspace-shell.tsx';
import { draw } from './draw.ts';

const account = { id: 'account-1', email: 'ruth@church.test', name: 'Ruth', createdAt: '' };

/** An area that is only a tab. */
export const tabOf = (id: NonNullable<Area['workspace']>['id'], tab: string, view: ReactNode = null): Area => ({
  name: id,
  workspace: { id, tab, load: async () => ({ default: () => view }) },
});

/** The whole frame around the given areas, filling the test's window. */
export function drawConsole(areas: readonly Area[], storage = createMemoryStore(), midi?: Services['midi']): Shell {
  const shells: Shell[] = [];
  const witness: Area = {
    name: 'witness',
    start(shell) {
      shells.push(shell);
      return () => {};
    },
  };
  const services: Services = { storage, fetch, bridge: undefined, midi };
  draw(
    <div style={{ position: 'fixed', inset: 0 }}>
      <WorkspaceShell
        account={account}
        initial={initialState}
        areas={[...areas, witness]}
        services={services}
        onSignOut={() => {}}
      />
    </div>,
  );
  const [shell] = shells;
  if (!shell) throw new Error('The console did not start');
  return shell;
}
