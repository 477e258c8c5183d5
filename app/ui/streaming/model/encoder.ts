/*
 * Turns the settings and destinations into command lines that start an external encoder, and holds
 * small helpers for reading logs and numbers. `encoderLaunchLines` chooses the destinations and
 * calls `encoderLaunchCommand` for each, which passes the publish URL and the recording path
 * through `quoted`. `finiteOrNull` and `logTail` also serve the progress parser.
 */
import { isNumber, isText } from '../../../shared/check.ts';
import { destinationPublishUrl, hasUrlAndKey, type StreamDestination } from './destination.ts';
import type { StreamingSettings } from './streaming-settings.ts';

/**
 * A dot doesn't cross a line break, so the first pattern needs the encoder's name and the error on
 * the same line.
 */
const hardwareFailures = [
  /h264_(nvenc|amf|qsv).*(error|failed|cannot|unsupported)/i,
  /cannot load (nvcuda|nvencode)/i,
  /no (nvenc )?capable devices/i,
  /OpenEncodeSessionEx failed|AMF_NOT_SUPPORTED|MFX_ERR_UNSUPPORTED/i,
];

/** Whether the encoder's log blames the graphics card: software may then do better. */
export const isHardwareEncoderFailure = (log = ''): boolean => hardwareFailures.some((failure) => failure.test(log));

export const finiteOrNull = (value: unknown): number | null => (isNumber(value) ? value : null);

/**
 * The end is kept because the newest lines stand there.
 */
export const logTail = (log: unknown): string => (isText(log) ? log.slice(-16_384) : '');

/** The line is pasted into a shell, and a destination may come from somebody else's file. */
const quoted = (text: string): string => `"${text.replace(/["$`\\]/g, '\\$&').replaceAll('!', `"'!'"`)}"`;

/** What starts an external encoder for one destination. `position`: in its list, from 0. */
export function encoderLaunchCommand(
  settings: StreamingSettings,
  { ingestUrl, streamKey, platform }: StreamDestination,
  position: number,
  maskKey = false,
): string {
  // A blank key stays empty even when masked, so that `STREAM_KEY` marks the gap below instead of
  // asterisks that suggest a key.
  const key = streamKey.trim() && (maskKey ? '********' : streamKey);
  const folder = settings.recordingPath || 'Corvellan Recordings';
  // The number keeps two destinations on one platform from recording to the same file: the first
  // in the list gets 1.
  const recording = `${folder}/corvellan-${platform}-${position + 1}.${settings.recordingFormat}`;
  // An option that doesn't apply is false and is filtered out before the join, so it leaves no
  // double blank.
  return [
    'corvellan-encoder',
    `--engine ${settings.encoderEngine}`,
    `--source ${settings.outputSource}`,
    `--fps ${settings.fps}`,
    `--video-bitrate ${settings.videoBitrate}`,
    `--audio-bitrate ${settings.audioBitrate}`,
    `--audio-source ${settings.audioSource}`,
    `--audio-codec ${settings.audioCodec}`,
    `--sample-rate ${settings.audioSampleRate}`,
    `--audio-channels ${settings.audioChannelCount}`,
    `--bit-depth ${settings.bitDepth}`,
    `--buffer ${settings.audioBufferSize}`,
    `--keyint ${settings.keyframeInterval}`,
    settings.hardwareAcceleration ? '--hardware' : '--software',
    settings.reconnect && settings.encoderEngine === 'ffmpeg' && '--reconnect',
    `--rtmp ${quoted(destinationPublishUrl({ ingestUrl, streamKey: key || 'STREAM_KEY' }))}`,
    settings.recordingMode !== 'stream-only' && `--record ${quoted(recording)}`,
  ]
    .filter(Boolean)
    .join(' ');
}

type Setup = { readonly settings: StreamingSettings; readonly destinations: readonly StreamDestination[] };

/**
 * The default list skips destinations that are off or lack a URL or key. A caller's own list is
 * used whole, and positions count within whichever list is used.
 */
export const encoderLaunchLines = (
  setup: Setup,
  destinations = setup.destinations.filter((destination) => destination.enabled && hasUrlAndKey(destination)),
  maskKeys = false,
): readonly string[] =>
  destinations.map((destination, position) => encoderLaunchCommand(setup.settings, destination, position, maskKeys));
