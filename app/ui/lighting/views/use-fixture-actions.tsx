import { fixtureGroups } from '../../../shared/lighting/fixtures.ts';
import { removeFixtureFromShow } from '../../../shared/lighting/removal.ts';
import type { PatchedFixture } from '../../../shared/lighting/show.ts';
import type { MenuAction } from '../../shell/model/context-menu.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { cloneFixture } from '../engine/patch-edits.ts';
import { fixturesInGroups } from '../model/programmer.ts';
import { FixtureGroupsDialog, RenameFixtureDialog } from './dialogs/fixture-dialogs.tsx';
import { TemplateRequest, useOpenDialog } from './dialogs/lighting-dialogs.tsx';
import { useConsole } from './use-desk.ts';

/** `fixtureActions`: the right-click menu of a light, wherever it is shown. */
export function useFixtureActions(): (fixture: PatchedFixture) => readonly MenuAction[] {
  const desk = useConsole();
  const openDialog = useOpenDialog();
  const select = (selected: readonly string[]) => desk.setWorkspace({ selected });

  return function fixtureActions(fixture) {
    const { id, name } = fixture;
    const saveAsTemplate = () =>
      openDialog((close) => (
        <TemplateRequest value={{ fixture, close }}>
          <Slot name="lighting-save-template" />
        </TemplateRequest>
      ));
    return [
      { label: 'Select only this fixture', onSelect: () => select([id]) },
      desk.workspace.selected.includes(id)
        ? {
            label: 'Remove from selection',
            onSelect: () => select(desk.workspace.selected.filter((one) => one !== id)),
          }
        : { label: 'Add to selection', onSelect: () => select([...desk.workspace.selected, id]) },
      { label: 'Select fixture group', onSelect: () => select(fixturesInGroups(desk.show, fixtureGroups(fixture))) },
      {
        label: 'Rename fixture…',
        onSelect: () => openDialog((close) => <RenameFixtureDialog fixture={fixture} onClose={close} />),
      },
      { label: 'Save as template…', onSelect: saveAsTemplate },
      {
        label: 'Edit fixture groups…',
        onSelect: () => openDialog((close) => <FixtureGroupsDialog fixture={fixture} onClose={close} />),
      },
      {
        label: 'Edit universe / DMX address',
        onSelect: () => desk.setWorkspace({ selected: [id], section: 'Fixtures / Patch', query: name }),
      },
      { label: 'Duplicate / auto-patch fixture', onSelect: () => cloneFixture(desk, fixture) },
      { label: 'Remove fixture…', danger: true, onSelect: () => desk.commitShow(removeFixtureFromShow(desk.show, id)) },
    ];
  };
}
