/*
 * Links a camera to a local video input and loads that input in the preview. The choice is saved
 * with the camera as a device id, then looked up among the devices present, so a link can exist
 * while its device is away.
 */
import type { PtzCameraInfo } from '../../../shared/ptz.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { Button, Disclosure, Row } from '../../kit/index.ts';
import { videoDevices } from '../../program/engine/video-devices.ts';
import { CameraSelect } from '../../program/views/camera-select.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { isPtzDeviceId, type VideoDevice } from '../../video/model/video-device.ts';
import { usePtzDesk } from './use-ptz-desk.ts';

type LinkProps = { readonly camera: PtzCameraInfo; readonly onLoad: (device: VideoDevice) => void };

const NOT_REFRESHED = 'Video inputs could not be refreshed.';

/**
 * Keeps network cameras out of the choice, and the empty id, which stands for no link.
 */
const isNoNetworkCamera = (deviceId: string): boolean => deviceId !== '' && !isPtzDeviceId(deviceId);

/** The same camera through a capture card: sharper, and sooner. */
export function LinkedInput({ camera: { id, videoDeviceId }, onLoad }: LinkProps) {
  const { desk, demo, busy } = usePtzDesk();
  const devices = useEngine(videoDevices);
  // Undefined without a link, or while the linked device is not in the list. Then no label is
  // shown and the load button is off.
  const linked = useSignal(devices.devices).find(
    ({ deviceId }) => deviceId === videoDeviceId && isNoNetworkCamera(deviceId),
  );
  // No result counts as a failure too: it is turned into a refusal with the same words.
  const detect = () =>
    desk.status.attempt(
      async () => refuseUnless((await devices.detectVideoDevices(false)) !== undefined, NOT_REFRESHED),
      NOT_REFRESHED,
    );
  return (
    <Disclosure title="Use USB or HDMI instead (optional)" state={linked?.label}>
      <Row style={{ alignItems: 'flex-end' }}>
        <CameraSelect
          label="Video input"
          name="PTZ video input"
          none="Choose a video input (optional)"
          unnamed="Video input"
          offers={isNoNetworkCamera}
          value={videoDeviceId}
          onChoose={(deviceId) => void desk.runPtzAction({ op: 'video', id, deviceId })}
        />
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
