import { isPtzDeviceId, ptzVideoDevice, type VideoDevice } from '../model/video-device.ts';

/** Raised on the window when the saved network cameras may have changed. */
export const PTZ_SOURCES = 'corvellan-ptz-sources';

/** Nothing in a plain browser. */
export const ptzBridge = () => globalThis.window?.corvellanDesktop?.ptz;

/** The list with the network cameras that are saved now, connected or not; as it is when the host doesn't tell. */
export async function withPtzCameras(devices: readonly VideoDevice[]): Promise<readonly VideoDevice[]> {
  try {
    const saved = (await ptzBridge()?.({ op: 'list' }))?.cameras ?? [];
    return [...devices.filter(({ deviceId }) => !isPtzDeviceId(deviceId)), ...saved.map(ptzVideoDevice)];
  } catch {
    return devices;
  }
}
