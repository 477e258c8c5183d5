import { useEffect, useMemo, useState } from 'react';
import type { LightingEffect } from '../../../../shared/lighting/collections.ts';
import {
  Button,
  CheckBox,
  Choice,
  Column,
  EmptyState,
  NumberField,
  Panel,
  Row,
  Slider,
  withDeleteConfirmation,
} from '../../../kit/index.ts';
import { ControlMenuRegion } from '../../../shell/views/control-menu-host.tsx';
import { newLightId } from '../../engine/light-id.ts';
import type { LightingConsole } from '../../engine/lighting-console.ts';
import { FASTEST_SPEED } from '../../engine/playback/stage-actions.ts';
import { availableWaveforms, commonAttributes, deleteEffect, newEffect } from '../../model/playback/effect-edits.ts';
import { changeEntry } from '../../model/playback/entries.ts';
import { copyName } from '../../model/show-edits.ts';
import common from '../lighting.module.css';
import { useConsole, useDesk, useReport, useSelectedLights } from '../use-desk.ts';
import { NewNameField, usePrompts } from './parts.tsx';
import css from './playback.module.css';
import { StageButton, useStageEntry } from './stage-button.tsx';
import { useControls, useEngineEnabled, useForm } from './use-playback.ts';

const addEffect = (desk: LightingConsole, effect: LightingEffect) =>
  desk.commitShow({ ...desk.show, effects: [...desk.show.effects, effect] });

export function EffectsSection() {
  const effects = useDesk(({ show }) => show.effects);
  return (
    <div className={css.formAndList}>
      <Panel title="Effects playback" aria-label="Effects playback">
        <SpeedMaster />
        <Tempo />
        <hr className={css.rule} />
        <NewEffect />
      </Panel>
      <Panel title="Effects">
        {effects.length === 0 && (
          <EmptyState title="No effects yet">
            Select lights in Programmer, then create an effect for them here.
          </EmptyState>
        )}
        {effects.map((effect) => (
          <EffectCard key={effect.id} effect={effect} />
        ))}
      </Panel>
    </div>
  );
}

/** Longer than the companion takes to report a new speed: until then its reports would pull the fader back. */
const HELD_MS = 1000;

function SpeedMaster() {
  const controls = useControls();
  const reported = useReport((report) => report?.speed ?? 1);
  const [held, hold] = useState<number>();
  useEffect(() => {
    const letGo = held === undefined ? undefined : setTimeout(() => hold(undefined), HELD_MS);
    return () => clearTimeout(letGo);
  }, [held]);
  const speed = held ?? reported;
  return (
    <Slider
      label="Speed master"
      aria-label="Lighting speed master"
      data-default-value={1}
      max={FASTEST_SPEED}
      step={0.01}
      value={speed}
      reading={`${speed.toFixed(2)}x`}
      disabled={!useEngineEnabled()}
      onChange={({ target: { valueAsNumber: value } }) => {
        hold(value);
        controls.run('speed', 'stage', value / FASTEST_SPEED);
      }}
    />
  );
}

function Tempo() {
  const tempo = useReport((report) => report?.tempo ?? null);
  return (
    <Column data-context-actions>
      <StageButton does="tap" to="stage" size="large">
        Tap tempo
      </StageButton>
      <Row>
        <span className={css.words}>
          {tempo === null ? 'Individual effect BPM' : `${Math.round(tempo)} BPM override`}
        </span>
        <StageButton does="ownTempo" to="stage" disabled={tempo === null}>
          Use effect BPM
        </StageButton>
      </Row>
    </Column>
  );
}

function NewEffect() {
  const desk = useConsole();
  const { forms } = useControls();
  const lights = useSelectedLights();
  const attributes = useMemo(() => commonAttributes(lights), [lights]);
  const create = () => {
    const { effectName: name, effectAttr: attribute, waveform, bpm } = forms.get();
    addEffect(
      desk,
      newEffect({ id: newLightId(), name, fixtureIds: desk.workspace.selected, attribute, waveform, bpm }),
    );
  };
  return (
    <Column data-context-actions>
      <NewNameField label="Effect name" field="effectName" />
      <Choice
        label="Attribute"
        of={attributes}
        value={useForm('effectAttr')}
        onValue={(effectAttr) => forms.change({ effectAttr })}
      />
      <Row>
        <Choice
          grow
          label="Waveform"
          of={availableWaveforms(attributes)}
          value={useForm('waveform')}
          onValue={(waveform) => forms.change({ waveform })}
        />
        <NumberField
          label="BPM"
          min={1}
          max={240}
          value={useForm('bpm')}
          style={{ width: 72 }}
          onValue={(bpm) => forms.change({ bpm })}
        />
      </Row>
      <Button disabled={attributes.length === 0} onClick={create}>
        Create for selected fixtures
      </Button>
      <p className={common.note}>{lights.length} selected in Programmer.</p>
    </Column>
  );
}

const bpmQuestion = { title: 'Effect BPM (1 to 240)', min: 1, max: 240, refusal: 'BPM must be between 1 and 240' };

function EffectCard({ effect }: { readonly effect: LightingEffect }) {
  const desk = useConsole();
  const { askName, askNumber } = usePrompts();
  const { id, name, bpm, reverse, waveform, attribute, fixtureIds } = effect;
  const active = useReport((report) => report?.activeEffects.includes(id) ?? false);
  const change = (part: Partial<LightingEffect>) =>
    desk.commitShow({ ...desk.show, effects: changeEntry(desk.show.effects, id, part) });
  const remove = () => desk.commitShow(deleteEffect(desk.show, id));
  const actions = [
    useStageEntry(active ? 'Stop effect' : 'Start effect', 'effect', effect),
    { label: 'Rename effect…', onSelect: askName('Effect name', name, (name) => change({ name })) },
    { label: 'Set effect BPM…', onSelect: askNumber(bpmQuestion, bpm, (bpm) => change({ bpm })) },
    {
      label: reverse ? 'Use forward direction' : 'Reverse effect direction',
      onSelect: () => change({ reverse: !reverse }),
    },
    {
      label: 'Duplicate effect',
      onSelect: () => addEffect(desk, { ...effect, id: newLightId(), name: copyName(name) }),
    },
    { label: 'Delete effect…', danger: true, onSelect: remove },
  ];
  return (
    <ControlMenuRegion className={css.card} label={name} detail={`Effect / ${bpm} BPM`} actions={actions}>
      <Row wrap style={{ alignItems: 'end' }}>
        <StageButton
          does="effect"
          to={effect}
          size="large"
          title={`${waveform} on ${attribute} of ${fixtureIds.length} ${fixtureIds.length === 1 ? 'light' : 'lights'}`}
          pressed={active}
          style={{ flex: '1 1 160px', minWidth: 0 }}
        >
          <span className={css.words}>
            {name} / {active ? 'Stop' : 'Start'}
          </span>
        </StageButton>
        {(['bpm', 'low', 'high', 'spread'] as const).map((field) => (
          <NumberField
            key={field}
            label={field}
            aria-label={`${name} ${field}`}
            {...(field === 'bpm' ? { min: 1, max: 240, step: 1 } : { min: 0, max: 1, step: 0.05 })}
            value={effect[field]}
            style={{ width: 72 }}
            onValue={(value) => change({ [field]: value })}
          />
        ))}
        <CheckBox label="Reverse" checked={reverse} onChange={({ target }) => change({ reverse: target.checked })} />
        <Button tone="quiet" onClick={withDeleteConfirmation(remove, 'Delete')}>
          Delete
        </Button>
      </Row>
    </ControlMenuRegion>
  );
}
