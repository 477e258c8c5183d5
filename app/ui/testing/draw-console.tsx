/*
 * Mounts the real workspace frame with chosen areas, so that a test can work on its shell and
 * engines. An extra area placed last catches both when the frame starts it, since the frame itself
 * doesn't hand them out. The caller closes the console, or drawConsole leaves that to the end of
 * the running test.
 */
import type { ReactNode } from 'react';
import { onTestFinished } from 'vitest';
import { initialState } from '../initial-state.ts';
import type { Area } from '../shell/area.ts';
import { createMemoryStore } from '../shell/engine/memory-storage.ts';
import type { Engines } from '../shell/engines.ts';
import type { Services } from '../shell/services.ts';
import type { Shell } from '../shell/shell.ts';
import { WorkspaceShell } from '../shell/views/workspace-shell.tsx';
import { openView } from './draw.ts';

const account = { id: 'account-1', email: 'ruth@church.test', name: 'Ruth', createdAt: '' };

/** An area that is only a tab. */
export const tabOf = (id: NonNullable<Area['workspace']>['id'], tab: string, view: ReactNode = null): Area => ({
  name: id,
  workspace: { id, tab, load: async () => ({ default: () => view }) },
});

/** The whole frame around the given areas, filling the test's window, until it is closed. */
export function openConsole(
  areas: readonly Area[],
  given: Partial<Services> = {},
): { readonly shell: Shell; readonly engines: Engines; close(): void } {
  const started: { readonly shell: Shell; readonly engines: Engines }[] = [];
  const witness: Area = {
    name: 'witness',
    start(shell, _, engines) {
      started.push({ shell, engines });
      return () => {};
    },
  };
  // What the test gives comes last and wins, even a key that is present but undefined.
  const services: Services = { storage: createMemoryStore(), fetch, bridge: undefined, ...given };
  const { close } = openView(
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
  // openView draws synchronously, so the witness must have been started by now; an area start that
  // waited would end in the error below.
  const [console] = started;
  if (!console) throw new Error('The console did not start');
  return { ...console, close };
}

/** The same, until the test ends. */
export function drawConsole(areas: readonly Area[], storage = createMemoryStore(), midi?: Services['midi']): Shell {
  const { shell, close } = openConsole(areas, { storage, midi });
  onTestFinished(close);
  return shell;
}
