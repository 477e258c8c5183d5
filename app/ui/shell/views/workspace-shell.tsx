import {
  Activity,
  type ComponentType,
  lazy,
  type ReactNode,
  Suspense,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react';
import { Notice, Spinner, Tabs } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import type { State } from '../../state.ts';
import type { Area } from '../area.ts';
import { workspaceUndo } from '../engine/workspace-undo.ts';
import type { Account } from '../model/account.ts';
import { isDockOnTop } from '../model/panels.ts';
import type { WorkspaceId } from '../model/workspace.ts';
import { currentMoment } from '../moment.ts';
import type { Moment } from '../operation.ts';
import { openWorkspace } from '../operations/workspace.ts';
import { openProduction, type Production } from '../production.ts';
import type { Services } from '../services.ts';
import { listenForUndo } from '../undo-keys.ts';
import { EnginesContext } from '../use-engine.ts';
import { ServicesContext } from '../use-services.ts';
import { ShellContext, useSelected, useShell } from '../use-shell.ts';
import { listenForKeys } from '../workspace-keys.ts';
import { ActivityLine } from './activity-line.tsx';
import { Boundary } from './boundary.tsx';
import { ContextMenuView } from './context-menu-view.tsx';
import { RestoreStrip } from './restore-strip.tsx';
import { Slot } from './slot.tsx';
import { SnapshotBar } from './snapshot-bar.tsx';
import { TopBar } from './top-bar.tsx';
import css from './workspace-shell.module.css';

type WorkspaceShellProps = {
  readonly account: Account;
  /** The state of somebody who starts for the first time. */
  readonly initial: (moment: Moment) => State;
  readonly areas: readonly Area[];
  readonly services: Services;
  readonly onSignOut: () => void;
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
    const stopUndo = listenForUndo(opened.shell, opened.engines.get(workspaceUndo), window);
    const stopKeys = listenForKeys(opened.shell, areas, window);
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
          <Workspaces account={account} areas={areas} onSignOut={onSignOut}>
            {notice}
            {unsaved && (
              <Notice tone="warn">Workspace could not be saved on this computer. Save the project to a file.</Notice>
            )}
          </Workspaces>
        </EnginesContext>
      </ShellContext>
    </ServicesContext>
  );
}

type WorkspacesProps = Pick<WorkspaceShellProps, 'account' | 'areas' | 'onSignOut'> & { readonly children: ReactNode };

function Workspaces({ account, areas, onSignOut, children }: WorkspacesProps) {
  const shell = useShell();
  const wanted = useSelected((state) => state.workspace.active);
  const workspaces = useMemo(() => workspacesOf(areas), [areas]);
  // A project from elsewhere may have ended in a workspace that isn't here.
  const active = workspaces.some(({ id }) => id === wanted) ? wanted : (workspaces[0]?.id ?? wanted);
  const docked = useSelected(({ workspace }) =>
    areas.find(({ dock }) => dock && isDockOnTop({ ...workspace, active }, dock)),
  );

  return (
    <div className={names(css.shell, docked && css.docked)}>
      <header className={css.bar}>
        <TopBar account={account} areas={areas} onSignOut={onSignOut} />
        {areas.map(({ name, bar: Bar }) => Bar && <Bar key={name} />)}
        <SnapshotBar />
        <ActivityLine />
        <nav className={css.tabs}>
          <Tabs
            aria-label="Workspace mode"
            tabs={workspaces.map(({ id, tab }) => ({ id, label: tab }))}
            value={active}
            onValue={(id) => shell.run(openWorkspace, id, workspaces.find((one) => one.id === id)?.tab ?? id)}
          />
        </nav>
      </header>
      {areas.map(
        ({ name, dock }) =>
          dock && (
            <Shown key={name} when={name === docked?.name}>
              <Boundary name="The monitors">
                <dock.view />
              </Boundary>
            </Shown>
          ),
      )}
      <main className={css.main}>
        {children}
        <RestoreStrip workspace={active} />
        {workspaces.map(({ id, tab, View }) => (
          <Shown key={id} when={id === active}>
            <Boundary name={tab}>
              <Suspense fallback={<Spinner>Opening {tab}</Spinner>}>
                <View />
              </Suspense>
            </Boundary>
          </Shown>
        ))}
      </main>
      <Slot name="overlays" />
      <ContextMenuView />
    </div>
  );
}

/** Out of sight a view keeps what was typed into it, but hears nothing and draws nothing. */
function Shown({ when, children }: { readonly when: boolean; readonly children: ReactNode }) {
  return <Activity mode={when ? 'visible' : 'hidden'}>{children}</Activity>;
}

type Workspace = { readonly id: WorkspaceId; readonly tab: string; readonly View: ComponentType };

function workspacesOf(areas: readonly Area[]): readonly Workspace[] {
  return areas.flatMap(({ workspace }) =>
    workspace ? [{ id: workspace.id, tab: workspace.tab, View: lazy(workspace.load) }] : [],
  );
}
