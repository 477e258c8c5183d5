/*
 * Stands in for a camera: takes a request and the camera as it is, and gives back the camera that
 * follows, at times with words for the status line. It changes nothing in place and remembers
 * nothing, so the caller must keep the camera returned, or a new name or shot is lost.
 */
import type { PtzCameraInfo, PtzMove, PtzRequest } from '../../../shared/ptz.ts';

/** Lets the operator try every control without a camera. */
export const demoCamera: PtzCameraInfo = {
  id: 'demo-camera',
  name: 'Demo camera',
  model: 'Simulation · no hardware connected',
  connected: true,
  capabilities: { panTilt: true, zoom: true, home: true, presets: true },
  presets: [
    { token: 'wide', name: 'Wide shot' },
    { token: 'pulpit', name: 'Pulpit' },
    { token: 'choir', name: 'Choir' },
  ],
  videoDeviceId: '',
  remembered: false,
  warning: '',
};

/**
 * Without a status, the line is left as it stands.
 */
type Answer = { readonly camera: PtzCameraInfo; readonly status?: string };

export function answerAsDemo(camera: PtzCameraInfo, request: PtzRequest | PtzMove, newToken: () => string): Answer {
  switch (request.op) {
    case 'rename':
      return { camera: { ...camera, name: request.name } };
    case 'video':
      return { camera: { ...camera, videoDeviceId: request.deviceId } };
    case 'preset-save': {
      const name = request.name.trim();
      // A name of blanks saves no shot.
      return { camera: name ? { ...camera, presets: [...camera.presets, { token: newToken(), name }] } : camera };
    }
    case 'move': {
      // Zoom is named before pan, and pan before tilt: a diagonal move with pan 0.3 and tilt 0.3
      // reads as panning.
      const doing = request.zoom ? 'zooming' : request.pan ? 'panning' : 'tilting';
      return { camera, status: `Demo: ${doing} / no camera is moving.` };
    }
    case 'stop':
      return { camera, status: 'Demo movement stopped.' };
    case 'preset-go': {
      const preset = camera.presets.find(({ token }) => token === request.token);
      return { camera, status: `Demo shot: ${preset?.name ?? 'Saved shot'}` };
    }
    case 'home':
      return { camera, status: 'Demo home position.' };
    default:
      return { camera };
  }
}
