/*
 * Edits the stream's encoder, picture, sound and recording settings, and shows the launch commands
 * that follow from them. Each field reads the shared settings and writes a change back at once
 * through an operation; there is no draft and no save button. Most go through one partial update,
 * while the preset, the video bitrate and the audio source have their own paths. The encoder card
 * reads the same state, so its commands follow an edit made above it.
 */
import { CheckBox, Choice, Column, Grid, NumberField, Row, TextField } from '../../kit/index.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { encoderLaunchLines } from '../model/encoder.ts';
import { encoderPresetIds, encoderPresets } from '../model/encoder-presets.ts';
import { isReadyToSend } from '../model/go-live.ts';
import { settingChoices } from '../model/setting-choices.ts';
import { streamSourceLabel } from '../model/stream-picture.ts';
import type { StreamingSettings } from '../model/streaming-settings.ts';
import { isOnAir } from '../model/streaming-state.ts';
import { applyEncoderPreset, setVideoBitrate, updateStreamingSettings } from '../operations/change-streaming.ts';
import { CopySetupButton } from './copy-setup-button.tsx';
import { StreamSourceChoice } from './mixer-controls.tsx';
import css from './streaming.module.css';

/**
 * Pairs of settings field and label. The fields must be booleans, since each is bound to a check
 * box, and as const keeps their names exact enough to index the settings.
 */
const switches = [
  ['hardwareAcceleration', 'Use hardware acceleration'],
  ['multiStream', 'Multistream enabled destinations'],
  ['reconnect', 'Auto reconnect'],
  ['autoRecord', 'Record locally while streaming'],
] as const;

export function OutputSettings() {
  const shell = useShell();
  const settings = useSelected(({ streaming }) => streaming.settings);
  const source = useSelected(streamSourceLabel);
  // Only decides whether the note about FPS and record size is shown; no field is locked by it.
  const onAir = useSelected(({ streaming }) => isOnAir(streaming));
  // Takes just the fields that change, so two edits of different fields don't carry old copies of
  // each other's values.
  const change = (fields: Partial<StreamingSettings>) => shell.run(updateStreamingSettings, fields);
  // Builds a choice for any field that has an entry in settingChoices. One name gives the current
  // value, the options and the key to write: choice('FPS', 'fps') reads settings.fps, lists
  // settingChoices.fps and sends { fps: value }. A setting without such an entry needs a control
  // of its own, as the preset has.
  const choice = (label: string, field: keyof typeof settingChoices) => (
    <Choice<string | number>
      label={label}
      value={settings[field]}
      of={settingChoices[field]}
      onValue={(value) => change({ [field]: value })}
    />
  );
  return (
    <WindowPanel id="streaming-encoder" label="Encoder Setup" overline="Encoder" title="Output Settings">
      <Grid least={130} gap={8}>
        <TextField label="Source" readOnly value={source} />
        {choice('Encoder', 'encoder')}
        <Choice
          label="Preset"
          style={{ gridColumn: '1 / -1' }}
          value={settings.encoderPreset}
          of={encoderPresetIds.map((id) => [id, encoderPresets[id].label])}
          onValue={(id) => shell.run(applyEncoderPreset, id)}
        />
        {choice('Engine', 'encoderEngine')}
        {choice('FPS', 'fps')}
        <NumberField
          label="Video kbps"
          min={800}
          step={100}
          value={settings.videoBitrate}
          onValue={(typed) => shell.run(setVideoBitrate, typed)}
        />
        <NumberField
          label="Keyframes sec"
          min={1}
          max={6}
          value={settings.keyframeInterval}
          onValue={(keyframeInterval) => change({ keyframeInterval })}
        />
        <StreamSourceChoice label="Audio source" />
        <NumberField
          label="Audio kbps"
          min={96}
          step={32}
          value={settings.audioBitrate}
          onValue={(audioBitrate) => change({ audioBitrate })}
        />
        {choice('Audio codec', 'audioCodec')}
        {choice('Sample rate', 'audioSampleRate')}
        {choice('Channels', 'audioChannelCount')}
        {choice('Mode', 'recordingMode')}
        {choice('Recording', 'recordingQuality')}
        {choice('Record size', 'recordingResolution')}
        {choice('Format', 'recordingFormat')}
        <TextField
          label="Save folder"
          value={settings.recordingPath}
          onChange={({ target }) => change({ recordingPath: target.value })}
        />
      </Grid>
      {onAir && <p className={css.hint}>FPS and record size change once stream and recording have ended.</p>}
      <Column gap={0}>
        {switches.map(([field, label]) => (
          <CheckBox
            key={field}
            label={label}
            checked={settings[field]}
            onChange={({ target }) => change({ [field]: target.checked })}
          />
        ))}
      </Column>
      <EncoderCard />
    </WindowPanel>
  );
}

/**
 * Shows the encoder's state and its commands. The status text appears only when the built-in
 * encoder is selected, but the readiness line and the commands are worked out for whichever
 * encoder is set.
 */
function EncoderCard() {
  // The whole streaming state is selected because both the readiness check and the launch lines
  // take it whole.
  const streaming = useSelected((state) => state.streaming);
  // An empty list means there is nothing to launch, and the hint about adding a destination takes
  // the place of the code block. Several entries are joined with a blank line between them, so two
  // commands stand as two separate blocks.
  const lines = encoderLaunchLines(streaming, undefined, true);
  return (
    <section className={css.card}>
      <h3 className={css.title}>Corvellan Encoder Core</h3>
      <p>
        {streaming.settings.encoder === 'corvellan'
          ? streaming.encoderStatus
          : 'Select Corvellan Encoder to use the built-in desktop encoder profile.'}
      </p>
      <p className={css.hint}>
        Direct YouTube feed output requires the native Windows or Mac setup so the local bridge can send RTMP video.
      </p>
      <Row wrap style={{ justifyContent: 'space-between' }}>
        {isReadyToSend(streaming) ? (
          <p className={css.good}>Automatically ready</p>
        ) : (
          <p className={css.hint}>Waiting for destination / desktop encoder</p>
        )}
        <CopySetupButton>Copy Launch Setup</CopySetupButton>
      </Row>
      {lines.length > 0 ? (
        <code className={css.command}>{lines.join('\n\n')}</code>
      ) : (
        <p className={css.hint}>
          Add an enabled destination with an RTMP URL and stream key to generate launch commands.
        </p>
      )}
    </section>
  );
}
