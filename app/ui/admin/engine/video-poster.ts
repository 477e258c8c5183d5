import { refuseUnless } from '../../../shared/refusal.ts';
import { within } from '../../../shared/waiting.ts';

const WIDTH = 640;
const HIGHEST = 1200;
const PATIENCE_MS = 20_000;

/** The first frame, as a JPEG. */
export async function makeVideoPoster(file: Blob): Promise<Blob> {
  const video = Object.assign(document.createElement('video'), { muted: true, preload: 'auto' });
  const address = URL.createObjectURL(file);
  try {
    const seeking = new Promise((resolve, reject) => {
      video.onerror = () => reject(new Error('This MP4 could not be decoded'));
      // Until it has sought, a video that was never shown can draw as black.
      video.onloadeddata = () => Object.assign(video, { onseeked: resolve, currentTime: 0.001 });
      video.src = address;
    });
    const isThere = await within(PATIENCE_MS, seeking);
    if (!isThere) throw new Error('Could not read video. Choose a browser-compatible MP4.');
    refuseUnless(video.videoWidth > 0 && video.videoHeight > 0, 'Video has no picture');
    const height = Math.max(1, Math.round((WIDTH * video.videoHeight) / video.videoWidth));
    refuseUnless(height <= HIGHEST, 'Choose a landscape background');
    const canvas = new OffscreenCanvas(WIDTH, height);
    canvas.getContext('2d')?.drawImage(video, 0, 0, WIDTH, height);
    const poster = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 }).catch(() => undefined);
    refuseUnless(poster !== undefined, 'Poster could not be created');
    return poster;
  } finally {
    video.removeAttribute('src');
    video.load();
    URL.revokeObjectURL(address);
  }
}
