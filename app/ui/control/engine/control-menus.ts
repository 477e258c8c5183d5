import { toggleBlackout } from '../../program/operations/overrides.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { projectFileMenu } from '../../project/engine/project-file-menu.ts';
import { workspaceTemplates } from '../../project/engine/templates.ts';
import type { Engines } from '../../shell/engines.ts';
import type { ControlMenu } from '../../shell/model/context-menu.ts';
import { toggleFloatingPanels } from '../../shell/operations/panels.ts';
import type { Shell } from '../../shell/shell.ts';
import { commandLabel } from '../model/commands.ts';

/** A control that carries a workspace command goes by the command's name. Whatever maps a control is offered here. */
export function controlMappingMenu(menu: ControlMenu, control: HTMLElement, { state }: Shell): ControlMenu {
  const command = control.closest<HTMLElement>('[data-command]')?.dataset.command;
  if (!command) return menu;
  return { ...menu, label: commandLabel(command, state.mixer.channels.length), detail: 'Control mapping' };
}

/** For a right-click on nothing in particular. */
export function workspaceMenu(shell: Shell, engines: Engines): ControlMenu {
  const { project, workspace, program } = shell.state;
  return {
    label: 'Workspace',
    detail: project.name,
    actions: [
      { label: 'Save project', onSelect: () => void engines.get(projectFileMenu).run('save') },
      { label: 'Save template', onSelect: () => void engines.get(workspaceTemplates).saveWorkspaceTemplate() },
      {
        label: workspace.floatingPanels ? 'Dock panels' : 'Float panels',
        onSelect: () => shell.run(toggleFloatingPanels),
      },
      { label: 'Take selected live', onSelect: () => shell.run(takeSelected) },
      { label: program.blackout ? 'Clear blackout' : 'Blackout', onSelect: () => shell.run(toggleBlackout) },
    ],
  };
}
