import { TrackEffects } from '../../../effects/views/track-effects.tsx';
import { usePlugins } from '../../../effects/views/use-rack.ts';
import { Row, StatusLine } from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { streamStereoRack } from '../../engine/stereo-rack.ts';
import { streamStereoRackId } from '../../model/stereo-inserts.ts';
import { streamAudioSourceOf } from '../../model/stream-audio.ts';

export function StreamStereoInsertPanel() {
  const { builtin, vst } = useEngine(streamStereoRack);
  const builtinMessage = useSignal(builtin.message);
  const message = usePlugins(vst, streamStereoRackId).trouble || builtinMessage;
  const active = useSelected(({ streaming }) => streamAudioSourceOf(streaming.settings) === 'stereo-input');
  return (
    <Row gap={8} role="group" aria-label="Stereo audio FX">
      <div style={{ flex: 'none' }}>
        <TrackEffects rack={builtin} plugins={vst} stripId={streamStereoRackId} label="Stereo input" effectsOnly />
      </div>
      <StatusLine tone={message ? 'failure' : 'news'}>
        {message || (active ? 'Stereo audio FX' : 'Stereo inserts are bypassed while using the multitrack master bus.')}
      </StatusLine>
    </Row>
  );
}
