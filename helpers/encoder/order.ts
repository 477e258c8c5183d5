/*
 * Turns the untyped body of a start into orders from which ffmpeg's arguments can be built. A
 * missing list, a bad id or a bad address refuses the start, while the other settings fall back to
 * a usual value or are brought into range. Each destination brings its own address, size and bit
 * rate, and the rest comes from the body and is the same for all.
 */
import { isNumber, isOneOf, isText } from '../../app/shared/check.ts';
import { clamp } from '../../app/shared/clamp.ts';
import { type EncoderOutput, encoderOutputId, encoderResolutions } from '../../app/shared/encoder-api.ts';
import { asRecord } from '../../app/shared/record.ts';
import { refuseUnless } from '../../app/shared/refusal.ts';

/** All that one ffmpeg is told. */
export type Order = EncoderOutput & {
  readonly inputFormat: 'webm' | 'mp4';
  readonly hasAudio: boolean;
  /**
   * Whole, like the interval below, because their product is the distance between keyframes: 30
   * fps and 2 seconds give 60 pictures.
   */
  readonly fps: number;
  /** Seconds. */
  readonly keyframeInterval: number;
  /** kbit/s. */
  readonly audioBitrate: number;
  readonly audioSampleRate: 44100 | 48000;
  readonly audioChannelCount: 1 | 2;
  /**
   * Unless this is true, libx264 is used, whatever else was found to work.
   */
  readonly hardwareAcceleration: boolean;
};

/** ffmpeg would write to a file as readily, and takes what follows a blank for options. */
const RTMP_ADDRESS = /^rtmps?:\/\/[^\s/]+\/[^\s\p{Cc}]+$/iu;

/** An emptied field stores 0. */
const within = (value: unknown, least: number, most: number, usual: number): number =>
  isNumber(value) && value > 0 ? Math.round(clamp(value, least, most)) : usual;

/** The body of a start, an order for each of its outputs. */
export function readOrders(body: unknown): readonly Order[] {
  const settings = asRecord(body);
  const { outputs } = settings;
  refuseUnless(Array.isArray(outputs) && outputs.length > 0, 'No RTMP destination is ready');
  // One bad destination throws here, so no order is returned for the others either.
  return outputs.map((output) => {
    const { id, name, resolution, videoBitrate, rtmpUrl } = asRecord(output);
    refuseUnless(isText(id) && encoderOutputId.test(id), 'Destinations must have unique stable IDs');
    refuseUnless(isText(rtmpUrl) && RTMP_ADDRESS.test(rtmpUrl), 'invalid RTMP URL');
    // A destination's bit rate of 100 becomes 800. Without one it takes the body's, so 50000 there
    // gives 30000, and with neither it is 2800. The scheme is put in lower case because the code
    // that hides the key and turns on TLS checks compares it exactly.
    return {
      id,
      name: isText(name) ? name : id,
      rtmpUrl: rtmpUrl.replace(/^rtmps?/i, (scheme) => scheme.toLowerCase()),
      resolution: isOneOf(encoderResolutions)(resolution) ? resolution : '720p',
      videoBitrate: within(videoBitrate, 800, 30_000, within(settings.videoBitrate, 800, 30_000, 2800)),
      inputFormat: settings.inputFormat === 'mp4' ? 'mp4' : 'webm',
      hasAudio: settings.hasAudio !== false,
      fps: within(settings.fps, 1, 60, 30),
      keyframeInterval: within(settings.keyframeInterval, 1, 6, 2),
      audioBitrate: within(settings.audioBitrate, 96, 320, 160),
      audioSampleRate: settings.audioSampleRate === 44100 ? 44100 : 48000,
      audioChannelCount: settings.audioChannelCount === 1 ? 1 : 2,
      hardwareAcceleration: settings.hardwareAcceleration === true,
    };
  });
}
