import { isFlag, isNumber, isOneOf, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import { clamp } from '../../../shared/clamp.ts';
import { type EncoderOutput, encoderResolutions } from '../../../shared/encoder-api.ts';

/** In the order in which they are offered. What belongs to each stands in `platforms.ts`. */
export const streamPlatformKeys = ['youtube', 'facebook', 'tiktok', 'twitch', 'custom'] as const;
export type StreamPlatform = (typeof streamPlatformKeys)[number];

const latencies = ['normal', 'low', 'ultra-low'] as const;
const visibilities = ['private', 'unlisted', 'public', 'friends', 'page'] as const;
const audiences = ['not-made-for-kids', 'made-for-kids', 'general', 'followers'] as const;

/** One place that the stream is sent to. */
export type StreamDestination = {
  readonly id: string;
  readonly name: string;
  readonly platform: StreamPlatform;
  readonly enabled: boolean;
  /** Its settings were confirmed. */
  readonly connected: boolean;
  readonly ingestUrl: string;
  /** Secret: whoever has it can broadcast in the account's name. */
  readonly streamKey: string;
  readonly backupUrl: string;
  /** kbit/s. */
  readonly bitrate: number;
  readonly resolution: EncoderOutput['resolution'];
  readonly latency: (typeof latencies)[number];
  readonly visibility: (typeof visibilities)[number];
  readonly audience: (typeof audiences)[number];
  readonly scheduleMode: 'now' | 'scheduled';
  /** Local date and time; empty when not set. */
  readonly scheduledAt: string;
  readonly broadcastTitle: string;
  readonly broadcastDescription: string;
  readonly facebookPageId?: string;
  readonly facebookLiveId?: string;
};

export const isStreamDestination = isRecordOf<StreamDestination>({
  id: isText,
  name: isText,
  platform: isOneOf(streamPlatformKeys),
  enabled: isFlag,
  connected: isFlag,
  ingestUrl: isText,
  streamKey: isText,
  backupUrl: isText,
  bitrate: isNumber,
  resolution: isOneOf(encoderResolutions),
  latency: isOneOf(latencies),
  visibility: isOneOf(visibilities),
  audience: isOneOf(audiences),
  scheduleMode: isOneOf(['now', 'scheduled']),
  scheduledAt: isText,
  broadcastTitle: isText,
  broadcastDescription: isText,
  facebookPageId: isOptional(isText),
  facebookLiveId: isOptional(isText),
});

export const destinationPublishUrl = ({ ingestUrl, streamKey }: Pick<StreamDestination, 'ingestUrl' | 'streamKey'>) =>
  `${ingestUrl.trim().replace(/\/+$/, '')}/${streamKey.trim()}`;

/** Scheme, perhaps a login, a host, perhaps a port. */
const RTMP_URL = /^rtmps?:\/\/(?:[^/?#]*@)?(?:\[[0-9a-f:.]+\]|[^/?#:@<>[\]\\^|]+)(?::(\d*))?(?:[/?#]|$)/i;

/** Why nothing can be published there. Empty when it can. */
export function streamDestinationProblem(destination: StreamDestination): string {
  const [key, url] = [destination.streamKey.trim(), destination.ingestUrl.trim()];
  if (key === '') return 'missing stream key';
  if (/^rtmps?:\/\//i.test(key)) return 'paste only the stream key in the stream key field';
  if (/\s/.test(key)) return 'stream key contains whitespace';
  if (/\s/.test(url)) return 'server URL contains whitespace';
  const parts = RTMP_URL.exec(url);
  return parts && Number(parts[1] ?? 0) <= 65_535 ? '' : 'invalid RTMP URL';
}

export const isDestinationReady = (destination: StreamDestination): boolean =>
  destination.enabled && streamDestinationProblem(destination) === '';

/** Both were entered, whether or not they are sound. */
export const hasUrlAndKey = ({ ingestUrl, streamKey }: StreamDestination): boolean =>
  ingestUrl.trim() !== '' && streamKey.trim() !== '';

/** One quality for all. */
export function applyBitrateToDestinations(
  destinations: readonly StreamDestination[],
  {
    videoBitrate,
    resolution,
  }: { readonly videoBitrate?: number; readonly resolution?: StreamDestination['resolution'] },
): readonly StreamDestination[] {
  if (!isNumber(videoBitrate)) return destinations;
  const bitrate = Math.round(clamp(videoBitrate, 800, 30_000));
  return destinations.map((destination) => ({ ...destination, bitrate, ...(resolution && { resolution }) }));
}
