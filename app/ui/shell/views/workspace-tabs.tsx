import { Ellipsis } from 'lucide-react';
import { Button, CheckBox, Column, Icon, Popover, Row, Tabs } from '../../kit/index.ts';
import { workspaceTabs } from '../engine/workspace-tabs.ts';
import { LOCAL_ADMIN_ID } from '../model/account.ts';
import { shownTabs, toggleWorkspaceHidden } from '../model/tabs.ts';
import { workspaceIds } from '../model/workspace.ts';
import { openAdminControls, openWorkspace } from '../operations/workspace.ts';
import { Slot } from './slot.tsx';
import css from './top-bar.module.css';
import { useEngine } from './use-engine.ts';
import { useSelected, useShell } from './use-shell.ts';

export function WorkspaceTabs() {
  const shell = useShell();
  const { tabs } = useEngine(workspaceTabs);
  const hidden = useSelected(({ workspace }) => workspace.hiddenTabs);
  const front = useSelected(({ workspace }) => (workspace.adminOpen ? 'admin' : workspace.active));
  const administers = shell.account.id === LOCAL_ADMIN_ID;

  const open = (chosen: string) => {
    const workspace = tabs.find(({ id }) => id === chosen);
    if (workspace) shell.run(openWorkspace, workspace.id, workspace.tab);
    else shell.run(openAdminControls);
  };
  const offered = [
    ...shownTabs(tabs, hidden).map(({ id, tab }) => ({ id, label: tab })),
    ...(administers ? [{ id: 'admin', label: 'Admin Controls' }] : []),
  ];
  return (
    <div className={css.tabs}>
      <nav aria-label="Workspace mode">
        <Tabs aria-label="Workspace mode" tabs={offered} value={front} onValue={open} />
      </nav>
      <TabsMenu />
    </div>
  );
}

function TabsMenu() {
  const { tabs, saveHiddenWorkspaces } = useEngine(workspaceTabs);
  const hidden = useSelected(({ workspace }) => workspace.hiddenTabs);
  const active = useSelected(({ workspace }) => workspace.active);
  const shown = shownTabs(tabs, hidden).map(({ id }) => id);
  return (
    <Popover
      title="Tabs"
      button={
        <Button tone="quiet" icon aria-label="Tabs" title="Choose which tabs are shown">
          <Icon of={Ellipsis} />
        </Button>
      }
    >
      <Column gap={10} style={{ width: 232 }}>
        <Column gap={0}>
          {tabs.map(({ id, tab }) => (
            <CheckBox
              key={id}
              label={tab}
              checked={shown.includes(id)}
              disabled={shown.length === 1 && shown.includes(id)}
              onChange={({ target }) => void saveHiddenWorkspaces(toggleWorkspaceHidden(hidden, id, target.checked))}
            />
          ))}
        </Column>
        <Row>
          <Button onClick={() => void saveHiddenWorkspaces([])}>Show all tabs</Button>
          <Button onClick={() => void saveHiddenWorkspaces(workspaceIds.filter((id) => id !== active))}>
            Only this tab
          </Button>
        </Row>
        <div className={css.notes}>
          <p>Hidden tabs pause unused work. Active outputs, recordings and required shared services continue.</p>
          <Slot name="tab-notes" />
        </div>
      </Column>
    </Popover>
  );
}
