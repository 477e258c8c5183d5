import type { PtzCameraInfo } from '../../../shared/ptz.ts';
import { Button, Disclosure, Row, Select } from '../../kit/index.ts';
import { videoDevices } from '../../program/engine/video-devices.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { isPtzDeviceId, type VideoDevice } from '../../video/model/video-device.ts';
import { usePtzDesk } from './use-ptz-desk.ts';

type LinkProps = { readonly camera: PtzCameraInfo; readonly onLoad: (device: VideoDevice) => void };

/** The same camera through a capture card: sharper, and sooner. */
export function LinkedInput({ camera: { id, videoDeviceId }, onLoad }: LinkProps) {
  const { desk, demo, busy } = usePtzDesk();
  const devices = useEngine(videoDevices);
  const inputs = useSignal(devices.devices).filter(({ deviceId }) => deviceId && !isPtzDeviceId(deviceId));
  const linked = inputs.find(({ deviceId }) => deviceId === videoDeviceId);
  const detect = async () => {
    if (!(await devices.detectVideoDevices(false))) desk.set({ status: 'Video inputs could not be refreshed.' });
  };
  return (
    <Disclosure title="Use USB or HDMI instead (optional)" state={linked?.label}>
      <Row style={{ alignItems: 'flex-end' }}>
        <Select
          grow
          label="Video input"
          aria-label="PTZ video input"
          value={videoDeviceId}
          onChange={({ target }) => void desk.runPtzAction({ op: 'video', id, deviceId: target.value })}
        >
          <option value="">Choose a video input (optional)</option>
          {videoDeviceId && !linked && <option value={videoDeviceId}>Saved camera</option>}
          {inputs.map(({ deviceId, label }, index) => (
            <option key={deviceId} value={deviceId}>
              {label || `Video input ${index + 1}`}
            </option>
          ))}
        </Select>
        <Button disabled={busy} onClick={detect}>
          Find video inputs
        </Button>
        <Button disabled={!!demo || !linked} onClick={() => linked && onLoad(linked)}>
          Load in Live preview
        </Button>
      </Row>
    </Disclosure>
  );
}
