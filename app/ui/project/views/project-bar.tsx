import { useSyncExternalStore } from 'react';
import { Button, Dialog, Menu, MenuItem, MenuLine, Spinner } from '../../kit/index.ts';
import { useEngine } from '../../shell/use-engine.ts';
import { useSelected } from '../../shell/use-shell.ts';
import type { ProjectCommand } from '../engine/project-disk.ts';
import { projectFileMenu } from '../engine/project-file-menu.ts';
import { UNTITLED } from '../model/project-state.ts';
import css from './project-bar.module.css';

/** The project that is open, and the menu that creates, opens and saves projects. */
export function ProjectBar() {
  const menu = useEngine(projectFileMenu);
  const { busy, status, place, question } = useSyncExternalStore(menu.subscribe, () => menu.state);
  const name = useSelected((state) => state.project.name);
  const run = (command: ProjectCommand) => () => void menu.run(command);

  return (
    <fieldset className={css.bar} aria-label="Account and saved projects">
      <Menu label="File" disabled={busy}>
        <MenuItem onClick={run('new')}>New Project</MenuItem>
        <MenuItem onClick={run('open')}>Open Project…</MenuItem>
        <MenuLine />
        <MenuItem onClick={run('save')}>Save Project</MenuItem>
        <MenuItem onClick={run('save-as')}>Save Project As…</MenuItem>
      </Menu>
      <strong className={css.name}>{place?.fileName ?? (name || UNTITLED)}</strong>
      {busy ? (
        <Spinner>Working…</Spinner>
      ) : (
        <output className={css.status} title={status}>
          {status}
        </output>
      )}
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
    </fieldset>
  );
}
