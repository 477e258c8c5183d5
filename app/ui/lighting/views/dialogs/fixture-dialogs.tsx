/*
 * Two dialogs that edit a patched fixture: its name and its groups. Each keeps a local draft and
 * touches the show on submit alone, so Cancel needs no undoing. On saving they build the new show
 * from `desk.show` as it is at that moment, not from the fixture they were opened with.
 */
import { useState } from 'react';
import { fixtureGroups, showGroups } from '../../../../shared/lighting/fixtures.ts';
import type { PatchedFixture } from '../../../../shared/lighting/show.ts';
import { CheckBox, Grid, Group, TextField } from '../../../kit/index.ts';
import { changeFixture, LONGEST_NAME, setFixtureGroups } from '../../model/show-edits.ts';
import css from '../lighting.module.css';
import { useConsole, useShow } from '../use-desk.ts';
import { FormDialog } from './form-dialog.tsx';

type Props = { readonly fixture: PatchedFixture; readonly onClose: () => void };

export function RenameFixtureDialog({ fixture: { id, name: before }, onClose }: Props) {
  const desk = useConsole();
  const [name, setName] = useState(before);
  const save = () => {
    // The fixture may have been removed while the dialog was open. Nothing is committed then, and
    // the dialog just closes.
    const exists = desk.show.fixtures.some((fixture) => fixture.id === id);
    if (exists && desk.commitShow(changeFixture(desk.show, id, { name: name.trim() })))
      desk.report('Fixture name saved');
    onClose();
  };
  return (
    <FormDialog title="Rename fixture" submit="Save" incomplete={!name.trim()} onSubmit={save} onClose={onClose}>
      <TextField
        label="Fixture name"
        required
        maxLength={LONGEST_NAME}
        value={name}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setName(target.value)}
      />
    </FormDialog>
  );
}

export function FixtureGroupsDialog({ fixture, onClose }: Props) {
  const desk = useConsole();
  const [names, setNames] = useState(() => fixtureGroups(fixture).filter(Boolean));
  const [newName, setNewName] = useState('');
  const [error, setError] = useState('');
  // The fixture's checked groups are joined with those of the show, so a name known from either
  // side gets a box. The Set keeps a group found in both from appearing twice.
  const offered = [...new Set([...showGroups(useShow()), ...names])].filter(Boolean);
  const saveFixtureGroups = () => {
    const show = setFixtureGroups(desk.show, fixture.id, [...names, newName.trim()]);
    // On failure the dialog stays open with the draft intact. The reason is read straight from the
    // desk's status, because a value taken during render would predate this attempt.
    if (desk.saveLightingLibrary(show, 'Could not save fixture groups')) onClose();
    else setError(desk.status.get().text);
  };
  return (
    <FormDialog title="Fixture groups" submit="Save" error={error} onSubmit={saveFixtureGroups} onClose={onClose}>
      <Group title="Choose any number of groups">
        <Grid least={160} gap={0}>
          {offered.map((group) => (
            <CheckBox
              key={group}
              label={group}
              checked={names.includes(group)}
              onChange={({ target }) =>
                setNames(target.checked ? [...names, group] : names.filter((one) => one !== group))
              }
            />
          ))}
        </Grid>
      </Group>
      <TextField
        label="New group"
        maxLength={LONGEST_NAME}
        value={newName}
        onChange={({ target }) => setNewName(target.value)}
      />
      <p className={css.note}>All selected groups control this fixture. The lowest group intensity wins.</p>
    </FormDialog>
  );
}
