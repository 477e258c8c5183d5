import { isOneOf } from '../../../shared/check.ts';
import { type StreamDestination, type StreamPlatform, streamPlatformKeys } from './destination.ts';

/** What a new destination on a platform starts from. */
export type StreamPlatformTemplate = Pick<
  StreamDestination,
  'platform' | 'name' | 'ingestUrl' | 'audience' | 'visibility' | 'broadcastTitle' | 'broadcastDescription'
> & {
  /** kbit/s. */
  readonly defaultBitrate: number;
  readonly defaultLatency: StreamDestination['latency'];
  readonly backupUrl?: string;
};

type OwnTemplate = Omit<StreamPlatformTemplate, 'platform' | 'broadcastTitle' | 'broadcastDescription'>;

const templates: Readonly<Record<StreamPlatform, OwnTemplate>> = {
  youtube: {
    name: 'YouTube Live',
    ingestUrl: 'rtmp://a.rtmp.youtube.com/live2',
    defaultBitrate: 6000,
    defaultLatency: 'low',
    audience: 'not-made-for-kids',
    visibility: 'private',
  },
  facebook: {
    name: 'Facebook Live',
    ingestUrl: 'rtmps://live-api-s.facebook.com:443/rtmp',
    defaultBitrate: 4500,
    defaultLatency: 'normal',
    audience: 'general',
    visibility: 'page',
  },
  tiktok: {
    name: 'TikTok Live',
    ingestUrl: 'rtmp://push.tiktokcdn.com/live',
    defaultBitrate: 4500,
    defaultLatency: 'normal',
    audience: 'followers',
    visibility: 'public',
  },
  twitch: {
    name: 'Twitch',
    ingestUrl: 'rtmp://live.twitch.tv/app',
    defaultBitrate: 6000,
    defaultLatency: 'normal',
    audience: 'general',
    visibility: 'public',
  },
  custom: {
    name: 'Custom RTMP',
    ingestUrl: '',
    defaultBitrate: 6000,
    defaultLatency: 'normal',
    audience: 'general',
    visibility: 'private',
  },
};

/** An unknown platform gets the first template. */
export function streamPlatform(platform: unknown): StreamPlatformTemplate {
  const known = isOneOf(streamPlatformKeys)(platform) ? platform : 'youtube';
  return {
    ...templates[known],
    platform: known,
    broadcastTitle: 'Corvellan Live Service',
    broadcastDescription: 'Live worship service from Corvellan Halvane.',
  };
}

export const streamPlatforms = streamPlatformKeys.map(streamPlatform);
