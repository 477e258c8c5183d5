import { type ReactNode, useLayoutEffect, useState } from 'react';
import { Notice } from '../../kit/index.ts';
import type { State } from '../../state.ts';
import type { Area } from '../area.ts';
import { currentMoment } from '../engine/moment.ts';
import { openProduction, type Production } from '../engine/production.ts';
import { listenForUndo } from '../engine/undo-keys.ts';
import { listenForKeys } from '../engine/workspace-keys.ts';
import { workspaceTabs } from '../engine/workspace-tabs.ts';
import { workspaceUndo } from '../engine/workspace-undo.ts';
import type { Account } from '../model/account.ts';
import type { Moment } from '../operation.ts';
import type { Services } from '../services.ts';
import { ConsoleFrame } from './console-frame.tsx';
import { EnginesContext } from './use-engine.ts';
import { ServicesContext } from './use-services.ts';
import { ShellContext } from './use-shell.ts';

type WorkspaceShellProps = {
  readonly account: Account;
  /** The state of somebody who starts for the first time. */
  readonly initial: (moment: Moment) => State;
  readonly areas: readonly Area[];
  readonly services: Services;
  /** Given what runs until then. */
  readonly onSignOut: (state: State) => void;
  /** What the account has to say while work goes on: a lost session, for one. */
  readonly notice?: ReactNode;
};

/** Runs the production of one account, and shows its workspaces. */
export function WorkspaceShell({ account, initial, areas, services, onSignOut, notice }: WorkspaceShellProps) {
  const [production, setProduction] = useState<Production>();
  const [unsaved, setUnsaved] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another account is another production
  useLayoutEffect(() => {
    const refused = (problem: unknown) => {
      setUnsaved(problem !== null);
      if (problem === null) opened.shell.say('Workspace is saved on this computer again');
    };
    const opened = openProduction({ account, initial: initial(currentMoment()), areas, services, refused });
    opened.engines.get(workspaceTabs);
    const stopUndo = listenForUndo(opened.shell, opened.engines.get(workspaceUndo), window);
    const stopKeys = listenForKeys(opened.shell, opened.engines, window);
    window.addEventListener('pagehide', opened.save);
    setProduction(opened);
    return () => {
      window.removeEventListener('pagehide', opened.save);
      stopKeys();
      stopUndo();
      opened.close();
    };
  }, [account.id]);

  if (!production) return null;
  return (
    <ServicesContext value={services}>
      <ShellContext value={production.shell}>
        <EnginesContext value={production.engines}>
          <ConsoleFrame onSignOut={onSignOut}>
            {notice}
            {unsaved && (
              <Notice tone="warn">Workspace could not be saved on this computer. Save the project to a file.</Notice>
            )}
          </ConsoleFrame>
        </EnginesContext>
      </ShellContext>
    </ServicesContext>
  );
}
