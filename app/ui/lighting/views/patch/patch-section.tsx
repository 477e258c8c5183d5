import { hasNamedChoices } from '../../../../shared/lighting/profiles.ts';
import { UNIVERSES } from '../../../../shared/lighting/show.ts';
import {
  Button,
  CheckBox,
  Choice,
  Column,
  Disclosure,
  Group,
  NumberField,
  Panel,
  Row,
  Slider,
  TextField,
} from '../../../kit/index.ts';
import { patchSingleFixture } from '../../engine/patch-edits.ts';
import { listedName } from '../../model/profile-list.ts';
import { changeFixture, LONGEST_NAME } from '../../model/show-edits.ts';
import { SimulationOnlyNotice } from '../named-static-choices.tsx';
import { useConsole, useDesk, useSelectedLights, useWorkspace } from '../use-desk.ts';
import { GuidedFixtureSetup } from './guided-fixture-setup.tsx';
import css from './patch.module.css';
import { PatchTable } from './patch-table.tsx';

export function PatchSection() {
  const advanced = useWorkspace('advanced');
  const draftRevision = useDesk(({ setupDraftRevision }) => setupDraftRevision);
  return (
    <div className={css.patch}>
      <Panel title="Add Lights">
        <GuidedFixtureSetup key={draftRevision} />
        <SingleFixturePatch />
        {advanced && <PlotPlaces />}
      </Panel>
      <PatchTable />
    </div>
  );
}

function SingleFixturePatch() {
  const desk = useConsole();
  const profiles = useDesk(({ show }) => show.profiles);
  const profileId = useWorkspace('profileId');
  return (
    <Disclosure title="Advanced single-fixture patch">
      <Column gap={8}>
        <TextField
          label="Name"
          maxLength={LONGEST_NAME}
          value={useWorkspace('fixtureName')}
          onChange={({ target }) => desk.setWorkspace({ fixtureName: target.value })}
        />
        <TextField
          label="Group"
          maxLength={LONGEST_NAME}
          value={useWorkspace('group')}
          onChange={({ target }) => desk.setWorkspace({ group: target.value })}
        />
        <Row>
          <Choice
            grow
            label="Profile"
            of={profiles.map((profile) => [profile.id, listedName(profile, profiles)] as const)}
            value={profileId}
            missing="Missing profile"
            onValue={(profileId) => desk.setWorkspace({ profileId })}
          />
          <NumberField
            label="Universe"
            min={1}
            max={UNIVERSES}
            value={useWorkspace('universe')}
            style={{ width: 64 }}
            onValue={(typed) => desk.setWorkspace({ universe: Math.round(typed) })}
          />
        </Row>
        {profiles.some((profile) => profile.id === profileId && hasNamedChoices(profile)) && <SimulationOnlyNotice />}
        <Button onClick={() => patchSingleFixture(desk)}>Auto-patch fixture</Button>
      </Column>
    </Disclosure>
  );
}

/** Where the selected lights stand in the plot, and which way they turn. */
function PlotPlaces() {
  const desk = useConsole();
  return useSelectedLights().map(({ fixture }) => {
    const change = (fields: Partial<typeof fixture>) => desk.commitShow(changeFixture(desk.show, fixture.id, fields));
    return (
      <Group key={fixture.id} title={fixture.name}>
        {(['x', 'y'] as const).map((axis) => (
          <Slider
            key={axis}
            label={`Stage ${axis.toUpperCase()}`}
            max={1}
            step={0.01}
            value={fixture[axis]}
            reading={fixture[axis].toFixed(2)}
            onChange={({ target }) => change({ [axis]: target.valueAsNumber })}
          />
        ))}
        <Row gap={16}>
          <CheckBox
            label="Invert pan"
            checked={fixture.invertPan ?? false}
            onChange={({ target }) => change({ invertPan: target.checked })}
          />
          <CheckBox
            label="Invert tilt"
            checked={fixture.invertTilt ?? false}
            onChange={({ target }) => change({ invertTilt: target.checked })}
          />
        </Row>
      </Group>
    );
  });
}
