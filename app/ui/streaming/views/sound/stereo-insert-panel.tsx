/*
 * Puts the effects rack of the stream's stereo input into the panel, with its presets and a status
 * line. The built-in effects and the plugins come from one engine and are addressed by the same
 * rack id, so the rack, the presets and the messages all concern the same inserts. The rack stays
 * open to editing while the master bus is the source; the status line then says that the inserts
 * are bypassed.
 */
import { TrackEffects } from '../../../effects/views/track-effects.tsx';
import { usePlugins } from '../../../effects/views/use-rack.ts';
import { Row, StatusLine } from '../../../kit/index.ts';
import { type ChannelStripPreset, captureEffectsPreset } from '../../../mixer/model/strip-preset.ts';
import { PresetPicker } from '../../../mixer/views/strip-preset-picker.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { streamStereoRack } from '../../engine/stereo-rack.ts';
import { streamStereoRackId } from '../../model/stereo-inserts.ts';
import { streamAudioSourceOf } from '../../model/stream-audio.ts';
import { applyStereoPreset } from '../../operations/change-streaming.ts';

const LABEL = 'Stereo input';

/** It carries a whole mix, as the master does, and shares the master's presets. */
function StereoPresets() {
  const shell = useShell();
  const { vst } = useEngine(streamStereoRack);
  const capture = (id: string, name: string) => {
    // Read from the shell when a preset is captured, not at render, so it takes the inserts as
    // they stand at that moment.
    const { effects, plugins } = shell.state.streaming.stereoInserts;
    return captureEffectsPreset(id, name, 'master', { builtin: effects, vst: plugins });
  };
  const apply = (preset: ChannelStripPreset) => void shell.run(applyStereoPreset, preset);
  return (
    <PresetPicker stripId={streamStereoRackId} label={LABEL} scope="master" plugins={vst} {...{ capture, apply }} />
  );
}

export function StreamStereoInsertPanel() {
  const { builtin, vst } = useEngine(streamStereoRack);
  const builtinMessage = useSignal(builtin.message);
  // Plugin trouble comes before a message from the built-in effects, and either one replaces the
  // ordinary status and turns the line to its failure tone.
  const message = usePlugins(vst, streamStereoRackId).trouble || builtinMessage;
  const active = useSelected(({ streaming }) => streamAudioSourceOf(streaming.settings) === 'stereo-input');
  return (
    <Row gap={8} role="group" aria-label="Stereo audio FX">
      <div style={{ flex: 'none' }}>
        <TrackEffects
          rack={builtin}
          plugins={vst}
          stripId={streamStereoRackId}
          label={LABEL}
          presets={<StereoPresets />}
          effectsOnly
        />
      </div>
      <StatusLine tone={message ? 'failure' : 'news'}>
        {message || (active ? 'Stereo audio FX' : 'Stereo inserts are bypassed while using the multitrack master bus.')}
      </StatusLine>
    </Row>
  );
}
