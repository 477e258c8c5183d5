import { useSyncExternalStore } from 'react';
import type { MediaTimelineMarker } from '../../../../shared/lighting/collections.ts';
import { timelineMarkerAt } from '../../../../shared/lighting/cue-timeline.ts';
import { DAY } from '../../../../shared/lighting/timecode.ts';
import { compositionClock } from '../../../compositor/engine/composition-clock.ts';
import { timelineExtent } from '../../../compositor/model/timeline.ts';
import {
  Button,
  CheckBox,
  Choice,
  Column,
  EmptyState,
  NumberField,
  Panel,
  Row,
  Table,
  withDeleteConfirmation,
} from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { newLightId } from '../../engine/light-id.ts';
import type { LightingConsole } from '../../engine/lighting-console.ts';
import { changeEntry, withoutEntry } from '../../model/playback/entries.ts';
import { exactSeconds } from '../../model/timecode/readings.ts';
import common from '../lighting.module.css';
import { useConsole, useDesk } from '../use-desk.ts';
import { SceneColors, useSceneEntries } from './parts.tsx';
import css from './playback.module.css';
import { useControls, useEngineEnabled, useForm } from './use-playback.ts';

const commitMarkers = (desk: LightingConsole, markers: readonly MediaTimelineMarker[]) =>
  desk.commitShow({ ...desk.show, timeline: markers.toSorted((a, b) => a.time - b.time || a.id.localeCompare(b.id)) });

const timeLimits = { min: 0, max: DAY, step: 0.001 };

export function MediaTimelineSection() {
  const { forms } = useControls();
  const markers = useDesk(({ show }) => show.timeline);
  return (
    <div className={css.formAndList}>
      <Panel title="Lighting media timeline" aria-label="Lighting media timeline">
        <CheckBox
          label="Follow Corvellan composition clock"
          checked={useForm('timelineOn')}
          disabled={!useEngineEnabled() || markers.length === 0}
          onChange={({ target }) => forms.change({ timelineOn: target.checked })}
        />
        <MediaClock />
        <p className={common.note}>
          Timeline following is session-only and starts off. It recalls the last scene at or before the playhead,
          including after backward seeks; before the first marker it releases playback.
        </p>
        <hr className={css.rule} />
        <NewMarker />
      </Panel>
      <Panel title="Markers">
        {markers.length > 0 ? <Markers markers={markers} /> : <EmptyState title="No lighting timeline markers yet." />}
      </Panel>
    </div>
  );
}

function MediaClock() {
  const time = useSignal(useEngine(compositionClock).playhead);
  const duration = useSelected(({ compositor }) => timelineExtent(compositor));
  const playing = useSelected(({ compositor }) => compositor.playing);
  return (
    <p className={css.reading}>
      {exactSeconds(time)} / {exactSeconds(duration)} / {playing ? 'Playing' : 'Paused or seeking'}
    </p>
  );
}

function NewMarker() {
  const desk = useConsole();
  const { forms } = useControls();
  const { playhead } = useEngine(compositionClock);
  const [sceneId, time] = [useForm('timelineScene'), useForm('timelineTime')];
  const scene = useDesk(({ show }) => show.scenes.find(({ id }) => id === sceneId));
  const add = () =>
    scene && commitMarkers(desk, [...desk.show.timeline, { id: newLightId(), time, sceneId, name: scene.name }]);
  return (
    <Column data-context-actions>
      <Choice
        label="Scene"
        of={[['', 'Choose scene'], ...useSceneEntries()]}
        value={sceneId}
        missing="Missing scene"
        onValue={(timelineScene) => forms.change({ timelineScene })}
      />
      <Row style={{ alignItems: 'end' }}>
        <NumberField
          {...timeLimits}
          grow
          label="Time (seconds)"
          value={time}
          onValue={(timelineTime) => forms.change({ timelineTime })}
        />
        <Button disabled={!scene} onClick={() => forms.change({ timelineTime: Number(playhead.get().toFixed(3)) })}>
          Use playhead time
        </Button>
      </Row>
      <Button disabled={!scene} onClick={add}>
        Add marker
      </Button>
    </Column>
  );
}

function Markers({ markers }: { readonly markers: readonly MediaTimelineMarker[] }) {
  const desk = useConsole();
  const enabled = useEngineEnabled();
  const following = useForm('timelineOn');
  const controls = useControls();
  const preview = (sceneId: string) => {
    const scene = desk.show.scenes.find(({ id }) => id === sceneId);
    if (scene) controls.run('scene', scene);
  };
  const { playhead } = useEngine(compositionClock);
  const activeId = useSyncExternalStore(
    playhead.subscribe,
    () => enabled && following && timelineMarkerAt(markers, playhead.get())?.id,
  );
  return (
    <Table columns={['Time', 'Scene', 'Action']}>
      {markers.map(({ id, name, time, sceneId }) => (
        <tr key={id} aria-current={id === activeId}>
          <td>
            <NumberField
              {...timeLimits}
              aria-label={`${name} timeline time`}
              value={time}
              style={{ width: 108 }}
              onValue={(time) => commitMarkers(desk, changeEntry(desk.show.timeline, id, { time }))}
            />
          </td>
          <th className={css.name}>
            {name}
            <SceneColors sceneId={sceneId} />
          </th>
          <td>
            <Row>
              <Button disabled={!enabled} onClick={() => preview(sceneId)}>
                Preview
              </Button>
              <Button
                tone="quiet"
                onClick={withDeleteConfirmation(
                  () => commitMarkers(desk, withoutEntry(desk.show.timeline, id)),
                  'Remove',
                )}
              >
                Remove
              </Button>
            </Row>
          </td>
        </tr>
      ))}
    </Table>
  );
}
