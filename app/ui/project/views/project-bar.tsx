import { LayoutTemplate } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import type { ProjectCommand } from '../../../shared/bridge.ts';
import {
  ActionList,
  Button,
  Column,
  Dialog,
  Icon,
  Menu,
  MenuItem,
  MenuLine,
  Notice,
  Popover,
  StatusLine,
} from '../../kit/index.ts';
import { LOCAL_ADMIN_ID } from '../../shell/model/account.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { projectFileMenu } from '../engine/project-file-menu.ts';
import { workspaceTemplates } from '../engine/templates.ts';
import { projectTitle, UNTITLED } from '../model/project-state.ts';
import { updateNotice } from '../model/published.ts';
import css from './project-bar.module.css';
import { PublishScopeControl } from './publish-scope-control.tsx';

/** The project that is open, and what the production could start from instead. */
export function ProjectBar() {
  return (
    <>
      <fieldset className={css.bar} aria-label="Account and saved projects">
        <FileMenu />
        <TemplateMenu />
        <PublishScopeControl label="New content" />
      </fieldset>
      <PublicUpdates />
    </>
  );
}

function FileMenu() {
  const { account } = useShell();
  const menu = useEngine(projectFileMenu);
  const { busy, status, question } = useSyncExternalStore(menu.subscribe, () => menu.state);
  const name = useSelected(projectTitle);
  const run = (command: ProjectCommand) => () => void menu.run(command);

  return (
    <>
      <Menu label="File" disabled={busy}>
        <MenuItem onClick={run('new')}>New Project</MenuItem>
        <MenuItem onClick={run('open')}>Open Project…</MenuItem>
        <MenuLine />
        <MenuItem onClick={run('save')}>Save Project</MenuItem>
        <MenuItem onClick={run('save-as')}>Save Project As…</MenuItem>
      </Menu>
      <div className={css.project}>
        <strong className={css.name}>{name || UNTITLED}</strong>
        <div className={css.said} title={status}>
          <StatusLine tone={busy ? 'working' : 'news'}>{busy ? 'Working…' : status || account.email}</StatusLine>
        </div>
      </div>
      <Dialog
        open={question !== undefined}
        onClose={() => question?.answer(false)}
        title="Another project"
        actions={
          <>
            <Button onClick={() => question?.answer(false)}>Cancel</Button>
            <Button tone="primary" onClick={() => question?.answer(true)}>
              Continue
            </Button>
          </>
        }
      >
        {question?.text}
      </Dialog>
    </>
  );
}

function TemplateMenu() {
  const saved = useEngine(workspaceTemplates);
  const templates = useSelected((state) => state.project.templates);
  const chosen = useSelected(({ project }) => project.templates.find(({ id }) => id === project.selectedTemplateId));
  const recall = (id: string) => void saved.recallWorkspaceTemplate(id);
  return (
    <Popover
      title="A setup that new services start from"
      button={
        <Button tone="quiet" title="Templates" aria-label="Templates">
          <Icon of={LayoutTemplate} />
          <span className={css.word}>Templates</span>
        </Button>
      }
    >
      <Column gap={8} style={{ width: 240 }}>
        <Button onClick={() => void saved.saveWorkspaceTemplate()}>Save Template</Button>
        {chosen && (
          <Notice action={<Button onClick={() => recall('')}>Keep It</Button>}>Saving replaces {chosen.name}.</Notice>
        )}
        <ActionList
          aria-label="Recall saved template"
          prompt="Recall template"
          of={templates.map(
            ({ id, name, savedAt }) => [id, `${name} / ${new Date(savedAt).toLocaleDateString()}`] as const,
          )}
          onValue={recall}
        />
      </Column>
    </Popover>
  );
}

function PublicUpdates() {
  const { account } = useShell();
  const saved = useEngine(workspaceTemplates);
  const text = useSelected(({ project }) => updateNotice(project.published, project.updatesSeen));
  if (!text || account.id === LOCAL_ADMIN_ID) return null;
  return (
    <Notice action={<Button onClick={() => void saved.installPublicUpdates()}>Update App Content</Button>}>
      {text}. Admin published new content for this app.
    </Notice>
  );
}
