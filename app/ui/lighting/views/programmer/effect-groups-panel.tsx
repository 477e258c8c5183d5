/*
 * The panel where effect groups are chosen, played, edited and deleted. Two pieces of local state
 * steer it: the id of the chosen group, which brings up the fader and the target list, and a
 * draft, which brings up the editor. Saving a draft makes its group the chosen one and closes the
 * editor. The fader writes to the programmer in the workspace, while edits and deletions go to the
 * saved show library.
 */
import { useState } from 'react';
import { applyEffectGroupValue, type EffectGroup } from '../../../../shared/lighting/effect-groups.ts';
import { patchedLights } from '../../../../shared/lighting/fixtures.ts';
import { Button, Choice, Column, Disclosure, Row, Slider, withDeleteConfirmation } from '../../../kit/index.ts';
import { newLightId } from '../../engine/light-id.ts';
import { channelChoices, effectGroupLevel, withoutEffectGroup } from '../../model/effect-group-edits.ts';
import common from '../lighting.module.css';
import { useConsole, useShow, useStageLook } from '../use-desk.ts';
import { EffectGroupEditor, type GroupDraft } from './effect-group-editor.tsx';

/** No group's id has a plus in it. */
const NEW_GROUP = '+';

export function EffectGroupsPanel() {
  const desk = useConsole();
  // A show may carry no list of effect groups at all, which counts as an empty one.
  const { effectGroups: groups = [], fixtures } = useShow();
  const [chosenId, choose] = useState('');
  const [editing, edit] = useState<GroupDraft>();
  // Looked up again on each render, so an id whose group is gone gives undefined and the panel
  // falls back to its unchosen state.
  const chosen = groups.find(({ id }) => id === chosenId);
  // Choosing a group also drops any draft that is open. The editor uses this as its save callback.
  const show = (id: string) => {
    choose(id);
    edit(undefined);
  };
  // Starts from the lights selected right now, each still without a channel. The fresh id also
  // serves as the editor's key, so beginning again mounts an empty form. The chosen group stays as
  // it was, and cancelling returns to it.
  const begin = () =>
    edit({ id: newLightId(), name: '', targets: desk.workspace.selected.map((fixtureId) => ({ fixtureId })) });
  // The choice is cleared only if the library was saved.
  const remove = () => desk.saveLightingLibrary(withoutEffectGroup(desk.show, chosenId)) && show('');
  return (
    <Disclosure title="Effect groups" state={chosen?.name ?? (groups.length || 'None')}>
      <Column gap={8}>
        <Row wrap data-context-actions style={{ alignItems: 'end' }}>
          <Choice
            label="Effect group"
            of={[
              ['', 'Choose an effect group…'],
              ...groups.map(({ id, name }) => [id, name] as const),
              [NEW_GROUP, '+ New effect group…'],
            ]}
            value={chosen?.id ?? ''}
            style={{ flex: '1 1 160px' }}
            onValue={(id) => (id === NEW_GROUP ? begin() : show(id))}
          />
          <Button disabled={fixtures.length === 0} onClick={begin}>
            New effect group
          </Button>
        </Row>
        {chosen && (
          <>
            <GroupFader group={chosen} />
            <Targets group={chosen} />
            <Row wrap data-context-actions>
              <Button onClick={() => edit(chosen)}>Edit lights / channels</Button>
              <Button onClick={withDeleteConfirmation(remove, 'Delete effect group')}>Delete group</Button>
            </Row>
          </>
        )}
        {editing && (
          <EffectGroupEditor key={editing.id} group={editing} onSaved={show} onCancel={() => edit(undefined)} />
        )}
      </Column>
    </Disclosure>
  );
}

function GroupFader({ group }: { readonly group: EffectGroup }) {
  const desk = useConsole();
  const { id, name, targets } = group;
  // Rounds to a tenth of a percent to match the slider's step: a level of 0.4567 becomes 456.7,
  // then 457, then 45.7.
  const percent = useStageLook((look) => Math.round(effectGroupLevel(group, look).level * 1000) / 10);
  const mixed = useStageLook((look) => effectGroupLevel(group, look).mixed);
  // Takes a level from 0 to 1, so the slider's 45.7 arrives as 0.457. The programmer is read at
  // the moment of the move, which keeps values that other faders have set since the last render.
  const move = (level: number) =>
    desk.attempt('Effect group change failed', () =>
      desk.setWorkspace({ programmer: applyEffectGroupValue(desk.show, desk.workspace.programmer, id, level) }),
    );
  return (
    <Slider
      label={name}
      aria-label={`${name} effect group value`}
      data-midi-id={`effect-group-${id}`}
      step={0.1}
      value={percent}
      reading={`${mixed ? 'Mixed' : `${percent}%`} · ${targets.length} light(s)`}
      disabled={targets.length === 0}
      onChange={({ target }) => move(target.valueAsNumber / 100)}
    />
  );
}

function Targets({ group }: { readonly group: EffectGroup }) {
  // Indexed by fixture id, so each target finds its light without a search through the whole
  // patch.
  const lights = new Map(patchedLights(useShow()).map((light) => [light.fixture.id, light]));
  return (
    <ul className={common.note}>
      {group.targets.map(({ fixtureId, attribute }) => {
        // The empty object keeps the destructuring from throwing for a target whose light is not
        // patched; name and profile are then undefined.
        const { fixture, profile } = lights.get(fixtureId) ?? {};
        return (
          <li key={fixtureId}>
            {fixture?.name} · {channelChoices(profile).find((choice) => choice.attribute === attribute)?.label}
          </li>
        );
      })}
    </ul>
  );
}
