import { memo } from 'react';
import { fixtureGroups, type PatchedLight } from '../../../../shared/lighting/fixtures.ts';
import { removeFixtureFromShow } from '../../../../shared/lighting/removal.ts';
import { type PatchedFixture, SLOTS, UNIVERSES } from '../../../../shared/lighting/show.ts';
import {
  Button,
  CheckBox,
  EmptyState,
  NumberField,
  Panel,
  Row,
  Table,
  TextField,
  withDeleteConfirmation,
} from '../../../kit/index.ts';
import { useRegionMenu } from '../../../shell/views/control-menu-host.tsx';
import { cloneFixture } from '../../engine/patch-edits.ts';
import { clickFixture } from '../../engine/programmer-edits.ts';
import { lightsOf, matchingFixtures } from '../../model/programmer.ts';
import { changeFixture, LONGEST_NAME } from '../../model/show-edits.ts';
import { useConsole, useDesk, useShow, useWorkspace } from '../use-desk.ts';
import { useFixtureActions } from '../use-fixture-actions.tsx';
import css from './patch.module.css';

const columns = ['Select', 'Fixture / Group', 'Profile', 'Universe', 'Address', 'Slots', 'Actions'];

const idsOf = (fixtures: readonly PatchedFixture[]) => fixtures.map(({ id }) => id);

export function PatchTable() {
  const desk = useConsole();
  const [show, query] = [useShow(), useWorkspace('query')];
  const lights = lightsOf(show, idsOf(matchingFixtures(show, query)));
  const search = (
    <TextField
      type="search"
      aria-label="Search fixtures"
      placeholder="Search fixtures / groups"
      maxLength={LONGEST_NAME}
      value={query}
      style={{ width: 220 }}
      onChange={({ target }) => desk.setWorkspace({ query: target.value })}
    />
  );
  return (
    <Panel title="Patch" tools={search}>
      <Table columns={columns} layout={css.lights}>
        {lights.map(({ fixture, profile }) => (
          <PatchRow key={fixture.id} fixture={fixture} profile={profile} />
        ))}
      </Table>
      {show.fixtures.length === 0 && (
        <EmptyState title="Nothing is patched">Add your first light on the left.</EmptyState>
      )}
      {show.fixtures.length > 0 && lights.length === 0 && <EmptyState title="No light matches the search" />}
    </Panel>
  );
}

const PatchRow = memo(({ fixture, profile }: PatchedLight) => {
  const desk = useConsole();
  const { id, name, universe, address } = fixture;
  const selected = useDesk(({ workspace }) => workspace.selected.includes(id));
  const openMenu = useRegionMenu(name, useFixtureActions()(fixture), `Universe ${universe} / DMX ${address}`);
  const change = (fields: Partial<PatchedFixture>) => desk.commitShow(changeFixture(desk.show, id, fields));
  const remove = () => desk.commitShow(removeFixtureFromShow(desk.show, id));
  return (
    <tr data-selected={selected} onContextMenu={openMenu}>
      <td>
        <CheckBox
          aria-label={`Select ${name}`}
          checked={selected}
          readOnly
          onClick={({ shiftKey }) =>
            clickFixture(desk, id, idsOf(matchingFixtures(desk.show, desk.workspace.query)), shiftKey)
          }
        />
      </td>
      <th scope="row">
        {name}
        <small>{fixtureGroups(fixture).join(', ')}</small>
      </th>
      <td title={profile.name}>{profile.name}</td>
      <td>
        {/* Loose: a number out of range is refused with its reason, not patched as the nearest one. */}
        <NumberField
          loose
          isPatient
          aria-label={`${name} universe`}
          min={1}
          max={UNIVERSES}
          value={universe}
          onValue={(universe) => change({ universe })}
        />
      </td>
      <td>
        <NumberField
          loose
          isPatient
          aria-label={`${name} address`}
          min={1}
          max={SLOTS}
          value={address}
          onValue={(address) => change({ address })}
        />
      </td>
      <td>{profile.footprint}</td>
      <td>
        <Row gap={0}>
          <Button tone="quiet" onClick={() => cloneFixture(desk, fixture)}>
            Clone
          </Button>
          <Button tone="quiet" onClick={withDeleteConfirmation(remove, `Remove ${name}`)}>
            Remove
          </Button>
        </Row>
      </td>
    </tr>
  );
});
