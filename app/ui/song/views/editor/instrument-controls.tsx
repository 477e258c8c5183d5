/*
 * Lets a track choose what it sounds with, a built-in preset or an installed VST3 plugin, which
 * MIDI input and channel it listens to, and how a built-in voice is shaped. The song holds all of
 * these as fields of the track, and the controls only patch those fields. Built-in sounds and
 * plugins exclude each other on screen: a track with a plugin shows that, and picking a preset
 * clears it. Choosing a plugin also has the studio engine prepared after the edit.
 */
import { useEffect } from 'react';
import type { Vst3PluginInfo } from '../../../../shared/vst3-request.ts';
import { vst3Library } from '../../../effects/engine/vst3-library.ts';
import { Button, Choice, Grid, Slider } from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import type { SongTrack } from '../../model/arrangement.ts';
import { instrumentCatalog } from '../../model/instrument-catalog.ts';
import { findInstrument, instrumentFamilies, voiceOf, voiceRanges } from '../../model/instruments.ts';
import { emptyClipName, patchSongTrack } from '../../model/song-edits.ts';
import css from '../song-studio.module.css';
import { useBusy, useLocked, useStudio } from '../use-studio.ts';

type TrackProps = { readonly id: string; readonly track: SongTrack };

/**
 * Channels 1 to 16; the choice puts 0 before them for all channels.
 */
const midiChannels = Array.from({ length: 16 }, (_, index) => index + 1);

export function InstrumentControls({ id, track }: TrackProps) {
  const studio = useStudio();
  const locked = useLocked();
  // Until there is a list of inputs the choice offers just the entry for all keyboards, and a port
  // already stored shows as not connected.
  const inputs = useSignal(studio.keyboard.inputs) ?? [];
  // Picking a preset sends plugin and voice as undefined along with the instrument. Without that
  // the plugin would stay on the track, and slider values made for the old sound would carry over
  // to the new one.
  const patch = (fields: Partial<SongTrack>) => studio.edit(patchSongTrack(id, fields));
  return (
    <>
      <Choice
        aria-label="Instrument sound"
        title="Instrument sound"
        of={instrumentFamilies.map((family) => ({
          group: family,
          of: instrumentCatalog
            .filter((preset) => preset.family === family)
            .map((preset) => [preset.id, preset.name] as const),
        }))}
        value={track.plugin ? 'vst' : track.instrument}
        missing={track.plugin?.name}
        disabled={locked}
        onValue={(instrument) => patch({ instrument, plugin: undefined, voice: undefined })}
      />
      <PluginChoice id={id} track={track} />
      <Choice
        label="MIDI input"
        of={[['all', 'All keyboards'], ...inputs.map((input) => [input.id, input.name] as const)]}
        value={track.midiPort}
        missing="Keyboard not connected"
        onValue={(midiPort) => patch({ midiPort })}
      />
      <Choice
        label="Channel"
        of={[[0, 'All'], ...midiChannels]}
        value={track.midiChannel}
        onValue={(midiChannel) => patch({ midiChannel })}
      />
      <Button disabled={locked} onClick={() => studio.addMidiClip(id, emptyClipName(track.kind), studio.snappedCursor)}>
        + MIDI clip at cursor
      </Button>
    </>
  );
}

/**
 * One VST3 file can hold several plugin classes, so the path alone wouldn't tell them apart. The
 * same key serves the options, the current value and the lookup after a choice.
 */
const keyOf = ({ path, classId }: Vst3PluginInfo) => path + classId;

function PluginChoice({ id, track: { plugin } }: TrackProps) {
  const studio = useStudio();
  const library = useEngine(vst3Library);
  // The catalog also lists plugins that aren't instruments; those are left out here.
  const installed = useSignal(library.catalog).filter(({ instrument }) => instrument);
  const [locked, busy] = [useLocked(), useBusy()];
  // The void matters: an effect may return only a cleanup function or nothing, and not a promise.
  useEffect(() => void library.initializeCatalog(), [library]);

  // The first entry has an empty key that matches no plugin, so picking it finds nothing and
  // changes nothing. A plugin is taken off the track by choosing a built-in sound.
  const choose = (chosen: Vst3PluginInfo | undefined) =>
    chosen &&
    studio.run(() => {
      // The edit comes first so that the engine is prepared for a song that already names the new
      // plugin. The promise is returned so that studio.run can follow it to its end.
      studio.engine.edit(patchSongTrack(id, { plugin: chosen }));
      return studio.tracks.prepareStudioEngine();
    });
  return (
    <>
      <Choice
        aria-label="VST3 instrument"
        of={[['', 'Choose installed VST3 instrument…'], ...installed.map((one) => [keyOf(one), one.name] as const)]}
        value={plugin ? keyOf(plugin) : ''}
        // That of a song from another computer may not be installed here.
        missing={plugin?.name}
        disabled={locked}
        onValue={(key) => choose(installed.find((one) => keyOf(one) === key))}
      />
      <Button disabled={!plugin || busy} onClick={() => studio.run(() => studio.tracks.openInstrument(id))}>
        Open instrument
      </Button>
    </>
  );
}

/**
 * Each key must exist both in voiceRanges, which gives the slider its limits, and in the voice
 * itself. A step of 1 also makes the reading a whole number; the others show two decimals.
 */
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
  // The preset's values with the track's own laid over them. A moved slider stores just its own
  // key in track.voice, so if only attack was changed, the other five still follow the preset.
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
