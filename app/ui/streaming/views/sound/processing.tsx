/*
 * Sets the stream's delay, level, stereo EQ and compressor. The values live in the shared
 * streaming audio state, and each control writes its one field back through the same operation. A
 * hook makes the value and change handler for the sliders and check boxes, so these hold no state
 * of their own. The delay stands apart because its number field hands over a number instead of an
 * event.
 */
import type { ChangeEvent } from 'react';
import { CheckBox, Column, Disclosure, Grid, NumberField, Slider } from '../../../kit/index.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { LONGEST_DELAY_MS, type StreamAudioSettings } from '../../model/stream-audio.ts';
import { updateStreamAudio } from '../../operations/change-streaming.ts';

const bands = [
  ['lowDb', 'Low'],
  ['midDb', 'Mid'],
  ['highDb', 'High'],
] as const;

/**
 * Always one decimal, so the reading keeps its form while a slider moves in half steps: -6 reads
 * "-6.0 dB".
 */
const decibels = (value: number) => `${value.toFixed(1)} dB`;

export function StreamAudioDelayInput() {
  const shell = useShell();
  return (
    <NumberField
      label="Audio delay (ms)"
      aria-label="Audio sync delay in milliseconds"
      title="Audio ahead of video? Increase delay. 1000 ms = 1 second."
      style={{ width: 110, flex: 'none' }}
      min={0}
      max={LONGEST_DELAY_MS}
      step={10}
      value={useSelected(({ streaming }) => streaming.audio.delayMs)}
      onValue={(delayMs) => shell.run(updateStreamAudio, { delayMs })}
    />
  );
}

/**
 * Gives the current audio settings along with makers of props, to be spread into a slider or a
 * check box.
 */
function useAudioFields() {
  const shell = useShell();
  const audio = useSelected(({ streaming }) => streaming.audio);
  // The names of the settings whose value is a T. Fields of another type map to never and drop out
  // of the union, so level('eqEnabled') or flag('ratio') doesn't compile.
  type Field<T> = {
    [F in keyof StreamAudioSettings]: StreamAudioSettings[F] extends T ? F : never;
  }[keyof StreamAudioSettings];
  return {
    audio,
    level: (field: Field<number>) => ({
      value: audio[field],
      // An input's value is text; valueAsNumber gives the number that the setting needs.
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) =>
        shell.run(updateStreamAudio, { [field]: target.valueAsNumber }),
    }),
    // The twin of level for check boxes: it fills checked, not value, and reads the new state from
    // target.checked.
    flag: (field: Field<boolean>) => ({
      checked: audio[field],
      onChange: ({ target }: ChangeEvent<HTMLInputElement>) =>
        shell.run(updateStreamAudio, { [field]: target.checked }),
    }),
  };
}

export function StreamLevel() {
  const { audio, level } = useAudioFields();
  return (
    <Slider
      grow
      label="Stream level"
      min={-60}
      max={12}
      step={0.5}
      reading={decibels(audio.levelDb)}
      {...level('levelDb')}
    />
  );
}

export function StreamAudioProcessingPanel() {
  const { audio, level, flag } = useAudioFields();
  const { eqEnabled, compressorEnabled, thresholdDb, ratio } = audio;
  // Names what is switched on for the closed panel. With only the EQ on, the list ['EQ', false] is
  // filtered to "EQ"; with both it reads "EQ, Compressor"; with neither the join is empty and the
  // title falls back to "Off".
  const inUse = [eqEnabled && 'EQ', compressorEnabled && 'Compressor'].filter(Boolean).join(', ');
  return (
    <Disclosure title="Stereo EQ and Compressor" state={inUse || 'Off'}>
      <Column>
        <CheckBox label="Enable EQ" {...flag('eqEnabled')} />
        <Grid least={90} gap={12}>
          {bands.map(([field, label]) => (
            <Slider
              key={field}
              label={label}
              aria-label={`Stereo EQ ${label}`}
              min={-12}
              max={12}
              step={0.5}
              disabled={!eqEnabled}
              reading={decibels(audio[field])}
              {...level(field)}
            />
          ))}
        </Grid>
        <CheckBox label="Enable compressor" {...flag('compressorEnabled')} />
        <Grid least={130} gap={12}>
          <Slider
            label="Threshold"
            aria-label="Stereo compressor threshold"
            min={-60}
            max={0}
            disabled={!compressorEnabled}
            reading={`${thresholdDb} dB`}
            {...level('thresholdDb')}
          />
          <Slider
            label="Ratio"
            aria-label="Stereo compressor ratio"
            min={1}
            max={12}
            step={0.5}
            disabled={!compressorEnabled}
            reading={`${ratio}:1`}
            {...level('ratio')}
          />
        </Grid>
      </Column>
    </Disclosure>
  );
}
