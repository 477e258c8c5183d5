/*
 * Builds the menus for a right-click on a control and on the bare workspace. For a control, a
 * data-command attribute decides: with one, learning goes to the command, and without one, to the
 * control itself through the parameter mapper. The menus passed in aren't changed; each function
 * returns a new one, whose actions do their work only when chosen.
 */
import { toggleBlackout } from '../../program/operations/overrides.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { projectFileMenu } from '../../project/engine/project-file-menu.ts';
import { workspaceTemplates } from '../../project/engine/templates.ts';
import type { Engines } from '../../shell/engines.ts';
import type { ControlMenu } from '../../shell/model/context-menu.ts';
import { toggleFloatingPanels } from '../../shell/operations/panels.ts';
import type { Shell } from '../../shell/shell.ts';
import { labelOf, startKeyLearn } from '../operations/learn.ts';
import { midiControlTarget } from './midi-control-target.ts';
import { type ParameterMidiMapper, parameterMidiMapper } from './parameter-midi-mapper.ts';
import { workspaceMidi } from './workspace-midi.ts';

/** A control that carries a workspace command teaches that command; any other is worked where it stands. */
export function controlMappingMenu(
  menu: ControlMenu,
  control: HTMLElement,
  shell: Shell,
  engines: Engines,
): ControlMenu {
  // The search starts at the control itself and goes outwards, so an icon inside a command button
  // finds the button's command. An empty attribute counts as no command.
  const command = control.closest<HTMLElement>('[data-command]')?.dataset.command;
  if (!command) return addMidiMenuActions(menu, control, engines.get(parameterMidiMapper));
  return {
    label: labelOf(shell.state, command),
    detail: 'Control mapping',
    actions: [
      ...menu.actions,
      { label: 'Learn MIDI', onSelect: () => engines.get(workspaceMidi).startMidiLearn(command) },
      { label: 'Keyboard shortcut learn', onSelect: () => shell.run(startKeyLearn, command) },
    ],
  };
}

/**
 * The two entries don't depend on each other: a control that is already mapped offers both, so it
 * can be taught anew without being removed first.
 */
function addMidiMenuActions(menu: ControlMenu, control: HTMLElement, mapper: ParameterMidiMapper): ControlMenu {
  const target = midiControlTarget(control);
  // A copy, because the pushes below would otherwise add to the caller's own list.
  const actions = [...menu.actions];
  if (target) actions.push({ label: 'Learn MIDI', onSelect: () => void mapper.learn(target) });
  if (mapper.has(control)) actions.push({ label: 'Remove MIDI mapping', onSelect: () => mapper.remove(control) });
  return { ...menu, actions };
}

/** For a right-click on nothing in particular. */
export function workspaceMenu(shell: Shell, engines: Engines): ControlMenu {
  // Labels are worked out when the menu is built and name what the choice will do: during a
  // blackout the entry reads "Clear blackout".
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
