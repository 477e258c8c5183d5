import { cameraStreamCache } from '../../video/engine/camera-streams.ts';
import { screenCaptures } from '../../video/engine/screen-captures.ts';
import { SCREEN_DEVICE } from '../model/new-layer.ts';
import type { CameraSource } from '../scene/scene-layer.ts';

/**
 * Shows a camera or a shared screen in a video element until the returned function is called, and tells whenever it has
 * a picture or loses it. It runs on while its composition is paused: a preacher must not freeze with the titles.
 */
export function playCamera(
  video: HTMLVideoElement,
  { deviceId, captureId }: Omit<CameraSource, 'type'>,
  onReady: (isReady: boolean) => void,
): () => void {
  // Without an id the browser would choose, and the booth's own webcam would go on air.
  if (!deviceId) return () => {};
  video.muted = true;
  video.playsInline = true;
  video.onloadeddata = () => onReady(true);
  const show = (stream: MediaStream | undefined): void => {
    if (video.srcObject === stream) return;
    video.srcObject = stream ?? null;
    if (stream) video.play().catch(() => {});
    else onReady(false);
  };
  const end =
    deviceId === SCREEN_DEVICE ? screenCaptures.follow(captureId, show) : cameraStreamCache.follow(deviceId, show);
  return () => {
    end();
    video.onloadeddata = null;
    show(undefined);
  };
}
