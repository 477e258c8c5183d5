/*
 * Lays out the stream's whole sound section: source and device, detection, reconnecting and
 * stopping, then level, delay, inserts, processing and monitoring. The chosen source steers the
 * rest: it decides which device list is shown, what is detected, and which capture is stopped.
 * Switching and reconnecting go through the stream audio engine, while stopping goes to the mixer
 * directly. Source, device, reconnect and stop are locked while the stream is starting.
 */
import { Button, Choice, Grid, Row, StatusLine } from '../../../kit/index.ts';
import { mixerEngine } from '../../../mixer/engine/mixer.ts';
import { isNativeInput } from '../../../mixer/model/devices.ts';
import { StreamMonitorPanel } from '../../../mixer/views/stream-monitor-panel.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import { streamMonitor } from '../../engine/listening.ts';
import { streamAudio } from '../../engine/stream-audio.ts';
import { streamAudioSourceOf } from '../../model/stream-audio.ts';
import { DetectButton, StreamSourceChoice } from '../mixer-controls.tsx';
import css from '../streaming.module.css';
import { StreamAudioDelayInput, StreamAudioProcessingPanel, StreamLevel } from './processing.tsx';
import { StreamStereoInsertPanel } from './stereo-insert-panel.tsx';

/**
 * Shared by the section and its device list, so both derive the source from the settings in the
 * same way.
 */
const useSource = () => useSelected(({ streaming }) => streamAudioSourceOf(streaming.settings));
const useStarting = () => useSelected(({ streaming }) => streaming.starting);

/** The stream's sound, in the order in which it flows. */
export function StreamingAudio() {
  const [audio, mixer] = [useEngine(streamAudio), useEngine(mixerEngine)];
  const [source, starting] = [useSource(), useStarting()];
  const status = useSelected(({ streaming }) => streaming.audioStatus);
  // The two sources are captured separately, so each has its own stop; the source is the one
  // chosen at the last render.
  const stop = () => (source === 'stereo-input' ? mixer.stopStereoCapture() : mixer.stopMixer());
  return (
    <section aria-label="Streaming audio" className={css.card}>
      <Grid least={170} gap={8}>
        <StreamSourceChoice label="Streaming audio source" />
        <DeviceSelect />
      </Grid>
      <Row wrap>
        <DetectButton kind={source}>Detect Inputs</DetectButton>
        <Row style={{ gap: 'var(--gap-danger)' }}>
          <Button disabled={starting} onClick={() => audio.switchStreamAudioSource(source)}>
            Reconnect Audio
          </Button>
          <Button disabled={starting} onClick={stop}>
            Stop Audio
          </Button>
        </Row>
      </Row>
      <StatusLine>{status}</StatusLine>
      <Row gap={12}>
        <StreamLevel />
        <StreamAudioDelayInput />
      </Row>
      <StreamStereoInsertPanel />
      <StreamAudioProcessingPanel />
      <StreamMonitorPanel monitor={useEngine(streamMonitor)} />
    </section>
  );
}

/**
 * One select for both sources. Its label, current device and options change with the source, and
 * picking a device also passes the source along, so the engine knows which of the two it is for.
 */
function DeviceSelect() {
  const audio = useEngine(streamAudio);
  const source = useSource();
  const isStereo = source === 'stereo-input';
  // The mixer keeps a device for each source, so going from one to the other and back shows the
  // earlier choice again.
  const chosen = useSelected(({ mixer }) => (isStereo ? mixer.stereoDeviceId : mixer.inputDeviceId));
  // Devices without an id are dropped, as the empty id already stands for the system default in
  // the options. Native inputs are left out for the stereo source only; the multitrack list keeps
  // them.
  const devices = useSelected(({ mixer }) => mixer.inputDevices).filter(
    ({ deviceId }) => deviceId && !(isStereo && isNativeInput(deviceId)),
  );
  return (
    <Choice
      label={isStereo ? 'Stereo device' : 'Multitrack input device'}
      aria-label="Streaming input device"
      of={[
        ['', 'System default input'],
        ...devices.map(({ deviceId, label }, at) => [deviceId, label || `Stereo input ${at + 1}`] as const),
      ]}
      value={chosen}
      missing="Device unavailable"
      disabled={useStarting()}
      onValue={(deviceId) => audio.switchStreamAudioSource(source, deviceId)}
    />
  );
}
