import { ingestHosts } from '../../../shared/ingest-hosts.ts';
import type { StreamDestination, StreamPlatform } from './destination.ts';

/** What a new destination on a platform starts from. */
export type StreamPlatformTemplate = Pick<
  StreamDestination,
  'platform' | 'name' | 'ingestUrl' | 'audience' | 'visibility' | 'broadcastTitle' | 'broadcastDescription'
> & {
  /** kbit/s. */
  readonly defaultBitrate: number;
  readonly backupUrl?: string;
};

const template = (own: Omit<StreamPlatformTemplate, 'broadcastTitle' | 'broadcastDescription'>) => ({
  ...own,
  broadcastTitle: 'Corvellan Live Service',
  broadcastDescription: 'Live worship service from Corvellan Halvane.',
});

const youtube: StreamPlatformTemplate = template({
  platform: 'youtube',
  name: 'YouTube Live',
  ingestUrl: `rtmp://${ingestHosts.youtube}/live2`,
  defaultBitrate: 6000,
  audience: 'not-made-for-kids',
  visibility: 'private',
});

export const streamPlatforms: readonly StreamPlatformTemplate[] = [
  youtube,
  template({
    platform: 'facebook',
    name: 'Facebook Live',
    ingestUrl: `rtmps://${ingestHosts.facebook}:443/rtmp`,
    defaultBitrate: 4500,
    audience: 'general',
    visibility: 'page',
  }),
  template({
    platform: 'tiktok',
    name: 'TikTok Live',
    ingestUrl: `rtmp://${ingestHosts.tiktok}/live`,
    defaultBitrate: 4500,
    audience: 'followers',
    visibility: 'public',
  }),
  template({
    platform: 'twitch',
    name: 'Twitch',
    ingestUrl: `rtmp://${ingestHosts.twitch}/app`,
    defaultBitrate: 6000,
    audience: 'general',
    visibility: 'public',
  }),
  template({
    platform: 'custom',
    name: 'Custom RTMP',
    ingestUrl: '',
    defaultBitrate: 6000,
    audience: 'general',
    visibility: 'private',
  }),
];

/** An unknown platform gets the first template. */
export function streamPlatform(platform: StreamPlatform | undefined): StreamPlatformTemplate {
  return streamPlatforms.find((known) => known.platform === platform) ?? youtube;
}
