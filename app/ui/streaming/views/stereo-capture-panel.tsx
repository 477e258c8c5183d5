/*
 * Draws a drawer that picks a stereo input, starts or stops its capture and meters its two sides.
 * The handlers only call the mixer engine; status text, chosen device and device list come back
 * through the mixer's part of the app state. Whether sound is being received is read from the
 * engine's stream signal instead, so the drawer's heading joins two sources that can change
 * separately.
 */
import { Button, Choice, Disclosure, Notice, Row } from '../../kit/index.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import { isLive } from '../../mixer/engine/mixer-input.ts';
import { isNativeInput } from '../../mixer/model/devices.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { DetectButton } from './mixer-controls.tsx';
import { StreamAudioDelayInput } from './sound/processing.tsx';
import { StreamStereoInsertPanel } from './sound/stereo-insert-panel.tsx';
import { StereoLevelMeters } from './sound/stereo-level-meters.tsx';

/** In Live: the two sides of a desk, straight to the stream. Set once a service, so it is a drawer. */
export function StereoCapturePanel() {
  const mixer = useEngine(mixerEngine);
  // A pulled device stays active while it is waited for. Its status changes then, and draws this again.
  const isReceiving = isLive(useSignal(mixer.stereo.stream));
  const status = useSelected(({ mixer }) => mixer.stereoStatus);
  // Choosing another entry starts capture on it at once, and Reconnect Stereo starts again with
  // this same id.
  const chosen = useSelected(({ mixer }) => mixer.stereoDeviceId);
  // The filter stands outside the selector, so the selector hands back the stored array itself and
  // not a new one at each call.
  const inputs = useSelected(({ mixer }) => mixer.inputDevices).filter(({ deviceId }) => !isNativeInput(deviceId));
  // Locks the list, Reconnect Stereo and Stop while a broadcast is starting, so the input isn't
  // changed halfway through.
  const starting = useSelected(({ streaming }) => streaming.starting);
  return (
    <Disclosure
      floats
      aria-label="Live stereo audio capture"
      title="Stereo Capture"
      state={`${isReceiving ? 'Receiving L/R' : 'Direct Audio'} · ${status.text}`}
    >
      <Row wrap>
        <DetectButton kind="stereo-input">Detect Audio</DetectButton>
        <Choice
          grow
          aria-label="Live stereo audio input"
          disabled={starting}
          of={[['', 'System default stereo input'], ...inputs.map(({ deviceId, label }) => [deviceId, label] as const)]}
          value={chosen}
          missing="Device unavailable"
          onValue={(deviceId) => mixer.startStereoCapture(deviceId)}
        />
        <Row style={{ gap: 'var(--gap-danger)' }}>
          <Button disabled={starting} onClick={() => mixer.startStereoCapture(chosen)}>
            Reconnect Stereo
          </Button>
          <Button disabled={starting} onClick={() => mixer.stopStereoCapture()}>
            Stop
          </Button>
        </Row>
      </Row>
      {status.tone === 'warn' && <Notice tone="warn">{status.text}</Notice>}
      <Row wrap gap={12} style={{ alignItems: 'flex-end', marginBlock: 8 }}>
        <StreamAudioDelayInput />
        <StreamStereoInsertPanel />
      </Row>
      <StereoLevelMeters label="Stereo capture meters" levels={mixer.stereo.levels} />
    </Disclosure>
  );
}
