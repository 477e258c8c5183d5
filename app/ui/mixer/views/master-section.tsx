/*
 * Draws the master bus: its fader, meter and mute, the options that are folded away, and the saved
 * scenes. What it shows comes from the mixer state, apart from the level, which the meters read
 * from the engine. Changes to the master go through `updateAudioMaster`, with just the fields that
 * change. Scenes take two ways: saving and deleting are operations run by the shell, while
 * recalling one goes through an engine function that is given the mixer as well.
 */
import { controlMappingProps } from '../../control/model/control-mapping.ts';
import {
  Button,
  CheckBox,
  Choice,
  Column,
  Disclosure,
  Fader,
  Meter,
  MeterReading,
  Row,
  TextField,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { recallAudioScene } from '../engine/channel-inputs.ts';
import { mixerEngine } from '../engine/mixer.ts';
import type { MixerMeters } from '../engine/running-mixer.ts';
import { decibels, faderScale, MOST_FADER } from '../model/readings.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { clearSolos, updateAudioMaster } from '../operations/channels.ts';
import { deleteAudioScene, saveAudioScene } from '../operations/scenes.ts';
import { AudioOutputMonitor } from './audio-output-monitor.tsx';
import css from './master-section.module.css';
import { StripEffects } from './strip-effects.tsx';

/**
 * Stands outside the components so that the meter and its number share one function that stays the
 * same from one drawing to the next.
 */
const masterPeak = ({ master }: MixerMeters) => master;

/**
 * The heading holds what has to stay in reach: the end of all solos and the master's effects,
 * which `StripEffects` finds by the id 'master'. `MasterControls` is drawn inside
 * `AudioOutputMonitor`; the options and scenes follow outside it.
 */
export function MasterSection() {
  return (
    <WindowPanel
      id="audio-master"
      label="Master Bus"
      title="Master"
      data-midi-scope="audio-master"
      style={{ flex: 'none', width: 248 }}
      tools={
        <>
          <EndSolos />
          <StripEffects stripId="master" label="Master Bus" />
        </>
      }
    >
      <AudioOutputMonitor>
        <MasterControls />
      </AudioOutputMonitor>
      <MasterOptions />
      <Scenes />
    </WindowPanel>
  );
}

/** In the heading it is seen on the lowest desk, and stands apart from the master's mute. */
function EndSolos() {
  // One soloed channel is enough. With no channels `some` gives false, so the button is disabled
  // and not lit.
  const soloed = useSelected(({ mixer }) => mixer.channels.some(({ solo }) => solo));
  return (
    <Button
      aria-label="End all solos"
      title="Lit while a solo silences the other channels. A press ends every solo."
      disabled={!soloed}
      pressed={soloed}
      // As bright as the S that it stands for.
      style={soloed ? { background: 'var(--accent-fill)' } : undefined}
      onClick={useRun(clearSolos)}
    >
      SOLO
    </Button>
  );
}

function MasterControls() {
  const shell = useShell();
  // The source of the levels is handed on to `Meter` and `MeterReading` and not read here, so this
  // component doesn't depend on the moving values.
  const { meters } = useEngine(mixerEngine);
  // The fader is a linear gain: its default of 1 is unity, and `MOST_FADER` lets it go further or
  // less far than that. `decibels` turns it into the text beside it.
  const fader = useSelected(({ mixer }) => mixer.master.fader);
  // The M button writes the opposite of this value. The check box in the options writes the same
  // field from its own tick, so the two follow each other through the state.
  const mute = useSelected(({ mixer }) => mixer.master.mute);
  return (
    <Column grow gap={4}>
      <span className={css.caption}>MASTER</span>
      <Fader
        {...controlMappingProps('audio.master-fader')}
        aria-label="Master fader"
        data-gain
        data-default-value={1}
        max={MOST_FADER}
        value={fader}
        reading={decibels(fader)}
        scale={faderScale}
        onValue={(next) => shell.run(updateAudioMaster, { fader: next })}
      >
        <Meter aria-label="Master output meter" source={meters} level={masterPeak} />
      </Fader>
      <span className={css.caption} title="Master peak">
        <MeterReading source={meters} level={masterPeak} /> dBFS
      </span>
      <Button
        tone="mute"
        size="large"
        aria-label="Mute master"
        pressed={mute}
        onClick={() => shell.run(updateAudioMaster, { mute: !mute })}
      >
        M
      </Button>
    </Column>
  );
}

function MasterOptions() {
  const shell = useShell();
  // `compressor` and `limiter` are nested objects, so their handlers copy them whole and replace
  // one field; the other settings go along unchanged. The two flags run opposite ways: the
  // compressor stores `bypass` and is shown inverted, the limiter stores `enabled` and is shown as
  // it is.
  const { loudnessTarget, compressor, limiter, mute } = useSelected(({ mixer }) => mixer.master);
  // The list offers four loudness targets. A stored target outside them is shown by `missing`
  // instead of looking unset: -18 reads "-18 LUFS" though it can't be picked.
  return (
    <Disclosure title="Master options">
      <Column>
        <Choice
          label="Loudness target"
          of={[-24, -16, -14, -12].map((lufs) => [lufs, `${lufs} LUFS`] as const)}
          value={loudnessTarget}
          missing={`${loudnessTarget} LUFS`}
          onValue={(target) => shell.run(updateAudioMaster, { loudnessTarget: target })}
        />
        <Slot name="audio-stream-source" />
        <Column gap={0}>
          <CheckBox
            label="Master compressor"
            checked={!compressor.bypass}
            onChange={({ target }) =>
              shell.run(updateAudioMaster, { compressor: { ...compressor, bypass: !target.checked } })
            }
          />
          <CheckBox
            label="Limiter"
            checked={limiter.enabled}
            onChange={({ target }) =>
              shell.run(updateAudioMaster, { limiter: { ...limiter, enabled: target.checked } })
            }
          />
          <CheckBox
            label="Mute master"
            checked={mute}
            onChange={({ target }) => shell.run(updateAudioMaster, { mute: target.checked })}
          />
        </Column>
      </Column>
    </Disclosure>
  );
}

function Scenes() {
  const shell = useShell();
  const mixer = useEngine(mixerEngine);
  // The typed name is kept in the mixer state, which is why `saveAudioScene` can be run without
  // being handed one.
  const name = useSelected(({ mixer }) => mixer.sceneName);
  // With no scenes the heading's state is `false` rather than "0 saved".
  const scenes = useSelected(({ mixer }) => mixer.scenes);
  // A scene is identified by its id when it is deleted, so two scenes may bear the same name.
  // Recall hands over the scene object itself. Deleting is wrapped in a confirmation that is given
  // the scene's name; the operation is in the wrapped function and not called directly by the
  // click.
  return (
    <Disclosure title="Scenes" state={scenes.length > 0 && `${scenes.length} saved`}>
      <Column>
        <Row>
          <TextField
            grow
            aria-label="Audio scene name"
            value={name}
            onChange={({ target }) => shell.run(changeMixer, { sceneName: target.value })}
          />
          <Button onClick={useRun(saveAudioScene)}>Save Scene</Button>
        </Row>
        {scenes.map((scene) => (
          <Row key={scene.id} gap={2} role="group" aria-label={scene.name}>
            <div className={css.scene} title={scene.name}>
              {scene.name}
              <small>{scene.channels.length} channels</small>
            </div>
            <Button onClick={() => recallAudioScene(shell, mixer, scene)}>Recall</Button>
            <Button
              tone="quiet"
              onClick={withDeleteConfirmation(() => shell.run(deleteAudioScene, scene.id), `Delete ${scene.name}`)}
            >
              Delete
            </Button>
          </Row>
        ))}
      </Column>
    </Disclosure>
  );
}
