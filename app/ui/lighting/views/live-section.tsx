import { Button, EmptyState, Panel } from '../../kit/index.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { GroupMasters } from './group-masters.tsx';
import css from './lighting.module.css';
import { NamedStaticChoices } from './named-static-choices.tsx';
import { SceneTimelinesPanel } from './timelines/scene-timelines-panel.tsx';
import { useConsole, useDesk } from './use-desk.ts';

export function LiveSection() {
  const desk = useConsole();
  const isEmpty = useDesk(({ show }) => show.fixtures.length === 0);
  return (
    <>
      {isEmpty && (
        <EmptyState
          title="No lights yet"
          action={
            <Button tone="primary" onClick={() => desk.setWorkspace({ section: 'Fixtures / Patch' })}>
              Add lights
            </Button>
          }
        >
          Tell the console which lights hang at which DMX address.
        </EmptyState>
      )}
      <GroupMasters open={false} />
      <NamedStaticChoices />
      <div className={css.live}>
        <SceneTimelinesPanel />
        <Panel title="3D Stage view">
          <Slot name="lighting-stage" />
        </Panel>
      </div>
    </>
  );
}
