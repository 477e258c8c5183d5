import { useEffect, useMemo, useRef } from 'react';
import { groupLevel, showGroups } from '../../../shared/lighting/fixtures.ts';
import { Button, Column, Disclosure, Grid, Row, Slider } from '../../kit/index.ts';
import { stageControl } from '../engine/playback/stage-actions.ts';
import { groupLabel } from '../model/desk-state.ts';
import { fixturesInGroups } from '../model/programmer.ts';
import css from './lighting.module.css';
import { useConsole, useDesk, useShow } from './use-desk.ts';

/** `open`: how the drawer stands whenever its section comes to the front. */
export function GroupMasters({ open }: { readonly open: boolean }) {
  const show = useShow();
  const groups = useMemo(() => showGroups(show), [show]);
  const dimmed = useDesk(({ workspace }) => Object.values(workspace.groupLevels).filter((level) => level < 1).length);
  const drawer = useRef<HTMLDetailsElement>(null);
  useEffect(() => {
    if (drawer.current) drawer.current.open = open;
  }, [open]);
  if (groups.length === 0) return null;
  return (
    <Disclosure
      ref={drawer}
      title="Group intensity masters"
      state={dimmed > 0 ? `${dimmed} dimmed` : 'All at full'}
      open={open}
    >
      <Column gap={10}>
        <Grid least={280} gap={12}>
          {groups.map((group) => (
            <GroupMaster key={group} group={group} />
          ))}
        </Grid>
        <p className={css.note}>
          Dims intensity across scenes, effects and programmer. For manual lights, choose each light’s group dimmer
          channel in Programmer. Levels are saved with your workspace; another show begins with them at 100%.
        </p>
      </Column>
    </Disclosure>
  );
}

function GroupMaster({ group }: { readonly group: string }) {
  const desk = useConsole();
  const percent = useDesk(({ workspace }) => Math.round(groupLevel(workspace.groupLevels, group) * 100));
  const enabled = useDesk(({ engineEnabled }) => engineEnabled);
  const control = stageControl('group', group);
  return (
    <Row style={{ alignItems: 'end' }}>
      <Slider
        grow
        label={groupLabel(group)}
        aria-label={control.label}
        data-midi-id={control.id}
        data-default-value={100}
        value={percent}
        reading={`${percent}%`}
        disabled={!enabled}
        onChange={({ target }) => desk.setGroupLevel(group, target.valueAsNumber / 100)}
      />
      <Button tone="quiet" onClick={() => desk.setWorkspace({ selected: fixturesInGroups(desk.show, [group]) })}>
        Select group
      </Button>
    </Row>
  );
}
