import { useEffect } from 'react';
import type { Vst3PluginInfo } from '../../../../shared/vst3-request.ts';
import { vst3Library } from '../../../effects/engine/vst3-library.ts';
import { Button, Grid, Select, Slider } from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import type { SongTrack } from '../../model/arrangement.ts';
import { instrumentCatalog } from '../../model/instrument-catalog.ts';
import { findInstrument, instrumentFamilies, voiceOf, voiceRanges } from '../../model/instruments.ts';
import { emptyClipName, patchSongTrack } from '../../model/song-edits.ts';
import css from '../song-studio.module.css';
import { useBusy, useLocked, useStudio } from '../use-studio.ts';

type TrackProps = { readonly id: string; readonly track: SongTrack };

const midiChannels = Array.from({ length: 16 }, (_, index) => index + 1);

export function InstrumentControls({ id, track }: TrackProps) {
  const studio = useStudio();
  const locked = useLocked();
  const inputs = useSignal(studio.keyboard.inputs) ?? [];
  const patch = (fields: Partial<SongTrack>) => studio.edit(patchSongTrack(id, fields));
  const isPortAway = track.midiPort !== 'all' && !inputs.some((input) => input.id === track.midiPort);
  return (
    <>
      <Select
        aria-label="Instrument sound"
        title="Instrument sound"
        value={track.plugin ? 'vst' : track.instrument}
        disabled={locked}
        onChange={({ target }) => patch({ instrument: target.value, plugin: undefined, voice: undefined })}
      >
        {track.plugin && <option value="vst">{track.plugin.name}</option>}
        {instrumentFamilies.map((family) => (
          <optgroup key={family} label={family}>
            {instrumentCatalog
              .filter((preset) => preset.family === family)
              .map((preset) => (
                <option key={preset.id} value={preset.id}>
                  {preset.name}
                </option>
              ))}
          </optgroup>
        ))}
      </Select>
      <PluginChoice id={id} track={track} />
      <Select label="MIDI input" value={track.midiPort} onChange={({ target }) => patch({ midiPort: target.value })}>
        <option value="all">All keyboards</option>
        {inputs.map((input) => (
          <option key={input.id} value={input.id}>
            {input.name}
          </option>
        ))}
        {isPortAway && <option value={track.midiPort}>Keyboard not connected</option>}
      </Select>
      <Select
        label="Channel"
        value={track.midiChannel}
        onChange={({ target }) => patch({ midiChannel: Number(target.value) })}
      >
        <option value={0}>All</option>
        {midiChannels.map((channel) => (
          <option key={channel}>{channel}</option>
        ))}
      </Select>
      <Button disabled={locked} onClick={() => studio.addMidiClip(id, emptyClipName(track.kind), studio.snappedCursor)}>
        + MIDI clip at cursor
      </Button>
    </>
  );
}

const keyOf = ({ path, classId }: Vst3PluginInfo) => path + classId;

function PluginChoice({ id, track: { plugin } }: TrackProps) {
  const studio = useStudio();
  const library = useEngine(vst3Library);
  const installed = useSignal(library.catalog).filter(({ instrument }) => instrument);
  const [locked, busy] = [useLocked(), useBusy()];
  useEffect(() => void library.initializeCatalog(), [library]);
  // That of a song from another computer may not be installed here.
  const offered = plugin && !installed.some((one) => keyOf(one) === keyOf(plugin)) ? [plugin, ...installed] : installed;

  const choose = (chosen: Vst3PluginInfo | undefined) =>
    chosen &&
    studio.run(() => {
      studio.engine.edit(patchSongTrack(id, { plugin: chosen }));
      return studio.tracks.prepareStudioEngine();
    });
  return (
    <>
      <Select
        aria-label="VST3 instrument"
        value={plugin ? keyOf(plugin) : ''}
        disabled={locked}
        onChange={({ target }) => choose(installed.find((one) => keyOf(one) === target.value))}
      >
        <option value="">Choose installed VST3 instrument…</option>
        {offered.map((one) => (
          <option key={keyOf(one)} value={keyOf(one)}>
            {one.name}
          </option>
        ))}
      </Select>
      <Button disabled={!plugin || busy} onClick={() => studio.run(() => studio.tracks.openInstrument(id))}>
        Open instrument
      </Button>
    </>
  );
}

const voiceSliders = [
  { key: 'attack', label: 'Attack', step: 0.001 },
  { key: 'decay', label: 'Decay', step: 0.01 },
  { key: 'sustain', label: 'Sustain', step: 0.01 },
  { key: 'release', label: 'Release', step: 0.01 },
  { key: 'tone', label: 'Tone', step: 0.01 },
  { key: 'detune', label: 'Detune', step: 1 },
] as const;

/** The built-in instrument, and what can be changed of it. */
export function InstrumentVoice({ id, track }: TrackProps) {
  const studio = useStudio();
  const locked = useLocked();
  const preset = findInstrument(track.instrument);
  const values = { ...voiceOf(preset), ...track.voice };
  return (
    <>
      <p className={css.hint}>
        <strong>Corvellan Studio Instrument</strong> · {preset.family} · {preset.description}
      </p>
      {preset.engine !== 'drums' && (
        <Grid least={140} gap={16} role="group" aria-label="Instrument sound controls">
          {voiceSliders.map(({ key, label, step }) => (
            <Slider
              key={key}
              {...{
                label,
                step,
                min: voiceRanges[key][0],
                max: voiceRanges[key][1],
                value: values[key],
                disabled: locked,
              }}
              aria-label={`Instrument ${label}`}
              reading={values[key].toFixed(step === 1 ? 0 : 2)}
              onChange={({ target }) =>
                studio.edit(patchSongTrack(id, { voice: { ...track.voice, [key]: target.valueAsNumber } }))
              }
            />
          ))}
        </Grid>
      )}
    </>
  );
}
