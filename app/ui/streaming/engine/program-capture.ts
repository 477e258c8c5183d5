import type { StreamingSettings } from '../model/streaming-settings.ts';

export type ProgramCapture = { readonly stream: MediaStream; stop(): void };

/** The stream's picture with its sound. The sound is copied: stopping one capture must not silence another. */
export function captureProgramStream(
  canvas: HTMLCanvasElement | undefined,
  { fps }: StreamingSettings,
  sound: MediaStream | undefined,
): ProgramCapture | undefined {
  const stream = canvas && capture(canvas, fps);
  if (!stream) return undefined;
  for (const track of sound?.getAudioTracks() ?? []) stream.addTrack(track.clone());
  return {
    stream,
    stop() {
      for (const track of stream.getTracks()) track.stop();
    },
  };
}

/** A browser refuses a canvas on which a foreign picture was painted. */
function capture(canvas: HTMLCanvasElement, fps: number): MediaStream | undefined {
  try {
    return canvas.captureStream(fps);
  } catch {
    return undefined;
  }
}

const recordingTypes = {
  mp4: ['video/mp4;codecs=h264,aac', 'video/mp4;codecs=avc1.42E01E,mp4a.40.2', 'video/mp4'],
  webm: ['video/webm;codecs=vp8,opus', 'video/webm;codecs=vp9,opus', 'video/webm'],
} as const;

/** The best that this browser can record in the chosen format. Empty when there is none. */
export const recordingMimeType = ({ recordingFormat }: StreamingSettings): string =>
  recordingTypes[recordingFormat].find((type) => globalThis.MediaRecorder?.isTypeSupported(type)) ?? '';
