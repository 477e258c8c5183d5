import type { State } from '../../state.ts';
import type { Engines } from '../engines.ts';
import { parseHiddenWorkspaces, shownTabs, TABS_KEY } from '../model/tabs.ts';
import type { WorkspaceId } from '../model/workspace.ts';
import { changeWorkspace } from '../operations/workspace.ts';
import type { Services } from '../services.ts';
import type { Shell } from '../shell.ts';
import { accountStorageKey } from '../stored.ts';

/** The account's choice of tabs. Keeps a tab in front that is there to be seen, whatever a project file names. */
export function workspaceTabs(shell: Shell, { storage }: Services, { areas }: Engines) {
  const key = accountStorageKey(TABS_KEY, shell.account.email);
  const tabs = areas.flatMap(({ workspace }) => workspace ?? []);
  const hide = (hiddenTabs: readonly WorkspaceId[]) => shell.run((state) => changeWorkspace(state, { hiddenTabs }));

  /** The tab that has to come to the front, if one has to. */
  const standIn = ({ workspace }: State): WorkspaceId | undefined => {
    const shown = shownTabs(tabs, workspace.hiddenTabs);
    return shown.some(({ id }) => id === workspace.active) ? undefined : shown[0]?.id;
  };
  const keepShown = () =>
    shell.run((state) => {
      const active = standIn(state);
      return active ? changeWorkspace(state, { active }) : {};
    });

  hide(parseHiddenWorkspaces(storage.get(key)));
  if (new URLSearchParams(window.location.search).get('mode') === 'streaming') {
    shell.run((state) => changeWorkspace(state, { active: 'streaming' }));
  }
  keepShown();
  return {
    tabs,
    /** What can't be stored does not count. */
    async saveHiddenWorkspaces(hidden: readonly WorkspaceId[]): Promise<void> {
      try {
        await storage.set(key, hidden);
        hide(hidden);
      } catch {
        shell.say('Tab preferences could not be saved');
      }
    },
    close: shell.watch((state) => state.workspace, keepShown),
  };
}
