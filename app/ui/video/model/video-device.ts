import type { PtzCameraInfo } from '../../../shared/ptz.ts';

/** A camera or a capture card. Until the operator allows cameras, the browser tells neither its id nor its label. */
export type VideoDevice = { readonly deviceId: string; readonly label: string };

export const isPtzDeviceId = (deviceId: string): boolean => /^ptz:[0-9a-f]{24}$/.test(deviceId);

export const ptzDeviceId = (cameraId: string): string => `ptz:${cameraId}`;

/** A network camera as one more video input. */
export const ptzVideoDevice = ({ id, name }: PtzCameraInfo): VideoDevice => ({
  deviceId: ptzDeviceId(id),
  label: `${name} (network)`,
});
