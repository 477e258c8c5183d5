import { cameraStreamCache } from '../../video/engine/camera-streams.ts';

/** A shared screen, a guest and a network camera: nothing that the browser could open as a camera. */
const isElsewhere = /^(screen$|guest:|ptz:)/;

/**
 * Shows a camera in a video element until the returned function is called. It runs on while its composition is paused:
 * a preacher must not freeze with the titles. A camera that can't be opened leaves the element empty.
 */
export function playCamera(video: HTMLVideoElement, deviceId: string): () => void {
  if (isElsewhere.test(deviceId)) return () => {};
  const camera = cameraStreamCache.acquire(deviceId);
  let isWanted = true;
  camera.stream
    .then((stream) => {
      if (!isWanted) return;
      video.muted = true;
      video.playsInline = true;
      video.srcObject = stream;
      return video.play();
    })
    .catch(() => {});
  return () => {
    isWanted = false;
    video.srcObject = null;
    camera.release();
  };
}
