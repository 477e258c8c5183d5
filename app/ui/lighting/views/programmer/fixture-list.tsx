/*
 * Lists the show's lights as rows that can be ticked, with a menu and a live color glow on each,
 * and the patch addresses of the selected ones below. The selection lives in the console's
 * workspace, not in the rows: a click changes it there and the rows read it back. Each part
 * subscribes to just the state it draws, which keeps frequent stage changes away from the list as
 * a whole.
 */
import { memo } from 'react';
import type { PatchedFixture } from '../../../../shared/lighting/show.ts';
import { Button, CheckBox, Disclosure, EmptyState, Panel, Row } from '../../../kit/index.ts';
import { ControlMenuRegion } from '../../../shell/views/control-menu-host.tsx';
import { clickFixture } from '../../engine/programmer-edits.ts';
import { groupLabel } from '../../model/desk-state.ts';
import { lightColor } from '../../model/look-colors.ts';
import common from '../lighting.module.css';
import { useConsole, useDesk, useSelectedLights, useStageLook } from '../use-desk.ts';
import { useFixtureActions } from '../use-fixture-actions.tsx';
import css from './programmer.module.css';

export function FixtureList() {
  const desk = useConsole();
  // Select all stores these ids in the order of the show and replaces the earlier selection.
  const fixtures = useDesk(({ show }) => show.fixtures);
  return (
    <Panel title="Lights">
      <Row>
        <Button onClick={() => desk.setWorkspace({ selected: fixtures.map(({ id }) => id) })}>Select all</Button>
        <Button onClick={() => desk.setWorkspace({ selected: [] })}>Deselect</Button>
      </Row>
      <div className={css.lights}>
        {fixtures.map((fixture) => (
          <FixtureRow key={fixture.id} fixture={fixture} />
        ))}
        {fixtures.length === 0 && (
          <EmptyState title="No lights yet">Add them in Fixtures / Patch, or with Add channels.</EmptyState>
        )}
      </div>
      <SelectedPatches />
    </Panel>
  );
}

/**
 * With memo, a new render of the list skips rows whose fixture object is unchanged; a row follows
 * the selection through its own subscription. The checkbox is read-only and handles the click
 * instead of the change, because the click event carries the shift key. That key goes to
 * clickFixture together with all ids in list order.
 */
const FixtureRow = memo(({ fixture }: { readonly fixture: PatchedFixture }) => {
  const desk = useConsole();
  const { id, name, universe, address, group } = fixture;
  const selected = useDesk(({ workspace }) => workspace.selected.includes(id));
  const detail = `Universe ${universe} / DMX ${address} / ${groupLabel(group)}`;
  return (
    <ControlMenuRegion
      className={css.light}
      data-selected={selected}
      title={detail}
      label={name}
      detail={detail}
      actions={useFixtureActions()(fixture)}
    >
      <CheckBox
        grow
        label={<span>{name}</span>}
        checked={selected}
        readOnly
        onClick={({ shiftKey }) =>
          clickFixture(
            desk,
            id,
            desk.show.fixtures.map((one) => one.id),
            shiftKey,
          )
        }
      />
      <Glow fixtureId={id} />
    </ControlMenuRegion>
  );
});

/**
 * A component of its own so that the subscription to the stage look sits here. A level change then
 * redraws the glow without asking the row around it to render.
 */
function Glow({ fixtureId }: { readonly fixtureId: string }) {
  return <i className={css.glow} style={{ background: useStageLook((look) => lightColor(look[fixtureId])) }} />;
}

/**
 * Shows the range each light occupies. The last address is start plus footprint minus one, because
 * the start counts as the first channel: address 10 with 4 channels reads 010–13.
 */
function SelectedPatches() {
  const lights = useSelectedLights();
  return (
    <Disclosure title="Selected light patches" state={lights.length}>
      <ul aria-label="Selected light patches" className={css.patches}>
        {lights.map(({ fixture: { id, name, universe, address }, profile }) => (
          <li key={id} className={common.note}>
            <b>{name}</b> / Universe {universe} / DMX {String(address).padStart(3, '0')}–
            {address + profile.footprint - 1}. Match the starting address on the light’s display.
          </li>
        ))}
      </ul>
    </Disclosure>
  );
}
