import { poll } from '../../../shared/waiting.ts';
import { cameraStreamCache } from '../../video/engine/camera-streams.ts';
import { noticeOf } from '../../video/engine/network-camera.ts';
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
      if (isWordless && stream) forget = followPicture(video, stream, onReady);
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

/** Tells when the video shows the camera itself. Its notice ends a frame or two before the last words are gone. */
function followPicture(video: HTMLVideoElement, stream: MediaStream, onReady: (isReady: boolean) => void): () => void {
  const notice = noticeOf(stream);
  const count = (): number => video.getVideoPlaybackQuality().totalVideoFrames;
  let stopLooking = (): void => {};
  const look = (): void => {
    stopLooking();
    if (notice.get()) {
      onReady(false);
      return;
    }
    const before = count();
    stopLooking = poll(LOOK_MS, () => {
      if (count() < before + 2) return;
      stopLooking();
      onReady(true);
    });
  };
  if (notice.get()) look();
  else onReady(true);
  const unsubscribe = notice.subscribe(look);
  return () => {
    unsubscribe();
    stopLooking();
  };
}
