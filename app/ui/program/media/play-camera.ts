import { cameraStreamCache } from '../../video/engine/camera-streams.ts';
import { cameraNotice } from '../../video/engine/network-camera.ts';
import { screenCaptures } from '../../video/engine/screen-captures.ts';
import { SCREEN_DEVICE } from '../model/new-layer.ts';
import type { CameraSource } from '../scene/scene-layer.ts';

/** Milliseconds. */
const LOOK_MS = 30;

/**
 * Shows a camera or a shared screen in a video element until the returned function is called, and tells whenever it has
 * a picture or loses it. It runs on while its composition is paused: a preacher must not freeze with the titles.
 */
export function playCamera(
  video: HTMLVideoElement,
  { deviceId, captureId, isWordless = false }: Omit<CameraSource, 'type'>,
  onReady: (isReady: boolean) => void,
): () => void {
  // Without an id the browser would choose, and the booth's own webcam would go on air.
  if (!deviceId) return () => {};
  video.muted = true;
  video.playsInline = true;
  let forget = (): void => {};
  const show = (stream: MediaStream | undefined): void => {
    if (video.srcObject === stream) return;
    forget();
    video.srcObject = stream ?? null;
    video.onloadeddata = () => {
      if (isWordless && stream) forget = awaitPicture(video, stream, () => onReady(true));
      else onReady(true);
    };
    if (stream) video.play().catch(() => {});
    else onReady(false);
  };
  const end =
    deviceId === SCREEN_DEVICE ? screenCaptures.follow(captureId, show) : cameraStreamCache.follow(deviceId, show);
  return () => {
    end();
    show(undefined);
    video.onloadeddata = null;
  };
}

/** Tells once the video shows the camera itself. Its notice ends a frame or two before the last words are gone. */
function awaitPicture(video: HTMLVideoElement, stream: MediaStream, tell: () => void): () => void {
  let wordsUntil = 0;
  const look = (): void => {
    const { totalVideoFrames } = video.getVideoPlaybackQuality();
    if (cameraNotice(stream)) wordsUntil = totalVideoFrames + 2;
    if (totalVideoFrames < wordsUntil) return;
    clearInterval(looking);
    tell();
  };
  const looking = setInterval(look, LOOK_MS);
  look();
  return () => clearInterval(looking);
}
