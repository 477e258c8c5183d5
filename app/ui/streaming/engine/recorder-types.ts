/** VP8 comes last: at 1080p it takes three times the processor time of H.264, and loses half the frames. */
const webm = ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm'];
const mp4 = ['video/mp4;codecs=avc1.42E01E,mp4a.40.2', 'video/mp4'];

/** Chromium makes no AAC everywhere, and would take VP9 for an MP4 whose picture isn't named. The encoder mends the sound. */
const recordingTypes = {
  mp4: ['video/mp4;codecs=h264,aac', 'video/mp4;codecs=avc1.42E01E,opus', ...mp4],
  webm,
} as const;

const firstSupported = (types: readonly string[]): string =>
  types.find((type) => globalThis.MediaRecorder?.isTypeSupported(type)) ?? '';

/** The best that this browser can record in the chosen format. Empty when there is none. */
export const localRecordingMimeType = (format: 'mp4' | 'webm'): string => firstSupported(recordingTypes[format]);

/** The cheapest that this browser makes and the helper takes. Empty when there is none. */
export const streamMimeType = (inputContainers: readonly string[] = []): string =>
  firstSupported(['video/webm;codecs=h264,opus', ...webm, ...(inputContainers.includes('mp4') ? mp4 : [])]);
