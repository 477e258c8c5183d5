import { isFlag, isNumber, isOneOf, isOptional, isRecordOf, isText } from '../../../shared/check.ts';

const platforms = ['youtube', 'facebook', 'tiktok', 'twitch', 'custom'] as const;
export type StreamPlatform = (typeof platforms)[number];

const resolutions = ['720p', '1080p', '1440p', '4k'] as const;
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
  readonly resolution: (typeof resolutions)[number];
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
  platform: isOneOf(platforms),
  enabled: isFlag,
  connected: isFlag,
  ingestUrl: isText,
  streamKey: isText,
  backupUrl: isText,
  bitrate: isNumber,
  resolution: isOneOf(resolutions),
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
