import { type ConnectablePlatform, connectablePlatforms } from '../../../shared/connectable-platforms.ts';
import type { PlatformConnection } from './connections.ts';

/** What the console says of an account at a platform, and what it may expect of it. */
type AccountWords = {
  /** Who is connected, where the platform gave no name. */
  readonly nameless: string;
  readonly missingConfig: string;
  /** The same, to somebody who presses Connect. */
  readonly cannotConnect: string;
  /** Stands on its card. */
  readonly advice: (connection: PlatformConnection) => string;
  /** It makes the events of its destinations, with server and key. Elsewhere both are entered by hand. */
  readonly givesKeys: boolean;
};

export const accountWords: Readonly<Record<ConnectablePlatform, AccountWords>> = {
  youtube: {
    nameless: 'channel ready',
    missingConfig: 'YouTube API credentials need to be added',
    cannotConnect: 'YouTube API credentials need to be added',
    advice({ connected, missingConfig }) {
      if (connected) return 'Saved for YouTube Live setup and channel status.';
      if (missingConfig) return 'Add the Google Client ID and Client Secret to enable connection.';
      return 'Connect the YouTube channel that will host live streams.';
    },
    givesKeys: true,
  },
  facebook: {
    nameless: 'account ready',
    missingConfig: 'Facebook App ID needs to be added',
    cannotConnect: 'Facebook App ID needs to be added',
    advice({ connected, missingConfig, missingClientSecret }) {
      if (connected) return 'Choose a managed Page to prepare Facebook Live.';
      if (missingConfig) return 'Add the Facebook App ID to enable account connection.';
      if (missingClientSecret) return 'Add the Facebook App Secret to complete the account connection after sign-in.';
      return 'Connect the Facebook account that will create live streams.';
    },
    givesKeys: true,
  },
  tiktok: {
    nameless: 'account ready',
    missingConfig: 'TikTok client key and secret need to be added',
    cannotConnect: 'TikTok Client Key and Client Secret must be added before authorization can start',
    advice({ connected, missingConfig, scope }) {
      if (connected) {
        return scope?.includes('video.publish')
          ? 'TikTok authorization active / video publishing approved.'
          : 'TikTok authorization active / video publishing approval pending.';
      }
      if (missingConfig) return 'Add the TikTok Client Key and Client Secret to enable authorization.';
      return 'Authorize TikTok for account access and approved content publishing.';
    },
    givesKeys: false,
  },
};

export const missingSecret = (platform: ConnectablePlatform): string =>
  `${connectablePlatforms[platform].name} App Secret is needed to finish account connection`;

export function connectedLine(platform: ConnectablePlatform, connection: PlatformConnection): string {
  const { name, holder } = connectablePlatforms[platform];
  return `${name} connected: ${connection[holder] || accountWords[platform].nameless}`;
}
