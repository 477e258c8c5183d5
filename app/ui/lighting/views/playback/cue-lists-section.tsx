import type { LightingCueList } from '../../../../shared/lighting/collections.ts';
import {
  Button,
  CheckBox,
  Choice,
  Column,
  EmptyState,
  Panel,
  Row,
  Table,
  withDeleteConfirmation,
} from '../../../kit/index.ts';
import { newLightId } from '../../engine/light-id.ts';
import {
  changeCueList,
  cueOfScene,
  deleteCueList,
  nextWholeCueNumber,
  withCueList,
} from '../../model/playback/cue-edits.ts';
import { useConsole, useDesk, useReport } from '../use-desk.ts';
import { CueRow } from './cue-row.tsx';
import { NewNameField, useSceneEntries } from './parts.tsx';
import css from './playback.module.css';
import { StageButton } from './stage-button.tsx';
import { useChosenList, useControls, useForm } from './use-playback.ts';

const columns = ['Cue', 'Name', 'Fade s', 'Curve', 'Delay s', 'Follow after fade s', 'Block', 'Actions'];

export function CueListsSection() {
  const { list, active } = useChosenList();
  return (
    <div className={css.formAndList}>
      <Panel title="Cue playback" aria-label="Cue playback">
        <Transport />
        <hr className={css.rule} />
        <NewList />
      </Panel>
      {list ? (
        <Cues list={list} active={active} />
      ) : (
        <Panel title="Cues">
          <EmptyState title="No cue list">
            Create a list, then append the scenes that you saved in Programmer.
          </EmptyState>
        </Panel>
      )}
    </div>
  );
}

function Transport() {
  const controls = useControls();
  const lists = useDesk(({ show }) => show.cueLists);
  const { list, next } = useChosenList();
  const paused = useReport((report) => report?.paused);
  const wide = { style: { flex: 1 } };
  return (
    <Column data-context-actions>
      <Choice
        label="Cue list"
        aria-label="Lighting cue list"
        of={[['', 'No cue list'], ...lists.map(({ id, name }) => [id, name] as const)]}
        value={list?.id ?? ''}
        onValue={(listId) => controls.chooseList(listId)}
      />
      <p className={css.reading}>Next: {next ?? 'End'}</p>
      <Row>
        <StageButton {...wide} does="back" to="stage" size="large" disabled={!list?.cues.length}>
          Back
        </StageButton>
        {/* The one below every section has the id, and pads know this one by its text. */}
        <StageButton
          {...wide}
          does="go"
          to="stage"
          data-midi-id={undefined}
          size="large"
          tone="primary"
          disabled={!next}
        >
          GO
        </StageButton>
      </Row>
      <Row>
        <StageButton {...wide} does="pause" to="stage">
          {paused ? 'Resume' : 'Pause'}
        </StageButton>
        <StageButton {...wide} does="release" to="stage">
          Release all
        </StageButton>
      </Row>
    </Column>
  );
}

function NewList() {
  const desk = useConsole();
  const controls = useControls();
  const create = () => {
    const list = { id: newLightId(), name: controls.forms.get().newName, tracking: true, cues: [] };
    if (desk.commitShow(withCueList(desk.show, list))) controls.chooseList(list.id);
  };
  return (
    <Column data-context-actions>
      <NewNameField label="New list name" field="newName" />
      <Button onClick={create}>Create cue list</Button>
    </Column>
  );
}

function Cues({ list, active }: { readonly list: LightingCueList; readonly active: number }) {
  const desk = useConsole();
  const controls = useControls();
  const sceneId = useForm('sceneId');
  const scene = useDesk(({ show }) => show.scenes.find(({ id }) => id === sceneId));
  const change = (part: Partial<LightingCueList>) => desk.commitShow(changeCueList(desk.show, list.id, part));
  const tools = (
    <Row gap={16} data-context-actions>
      <CheckBox
        label="Tracking"
        title="Each cue adds to the look of those before it"
        checked={list.tracking}
        onChange={({ target }) => change({ tracking: target.checked })}
      />
      <Button
        onClick={withDeleteConfirmation(() => desk.commitShow(deleteCueList(desk.show, list.id)), 'Delete cue list')}
      >
        Delete cue list
      </Button>
    </Row>
  );
  return (
    <Panel title={list.name} tools={tools}>
      <Table columns={columns}>
        {list.cues.map((cue, index) => (
          <CueRow key={cue.id} listId={list.id} cue={cue} index={index} isActive={index === active} />
        ))}
      </Table>
      <Row data-context-actions style={{ alignItems: 'end' }}>
        <Choice
          label="Scene"
          aria-label="Cue scene"
          of={useSceneEntries()}
          value={sceneId}
          missing="No scenes"
          style={{ width: 240 }}
          onValue={(sceneId) => controls.forms.change({ sceneId })}
        />
        <Button
          disabled={!scene}
          onClick={() =>
            scene && change({ cues: [...list.cues, cueOfScene(scene, newLightId(), nextWholeCueNumber(list.cues))] })
          }
        >
          Append cue
        </Button>
      </Row>
    </Panel>
  );
}
