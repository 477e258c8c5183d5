import { isFlag, isOptional, isRecordOf, isText } from '../../../shared/check.ts';

/** What the service says about the account's sign-in at a platform. */
export type PlatformConnection = {
  readonly connected: boolean;
  readonly channelTitle?: string;
  readonly accountName?: string;
  readonly missingConfig?: boolean;
  readonly missingClientSecret?: boolean;
  readonly scope?: string;
  /** The status could not be read. */
  readonly error?: string;
};

export const connectablePlatforms = ['youtube', 'facebook', 'tiktok'] as const;

export const platformNames = { youtube: 'YouTube', facebook: 'Facebook', tiktok: 'TikTok' } as const;

export type ConnectablePlatform = (typeof connectablePlatforms)[number];
export type PlatformConnections = Readonly<Record<ConnectablePlatform, PlatformConnection>>;

const notConnected: PlatformConnection = { connected: false };

export const noConnections: PlatformConnections = {
  youtube: notConnected,
  facebook: notConnected,
  tiktok: notConnected,
};

export const isPlatformConnected = (connections: PlatformConnections, platform: string): boolean =>
  connectablePlatforms.some((one) => one === platform && connections[one].connected);

export function connectedLine(
  platform: ConnectablePlatform,
  { channelTitle, accountName }: PlatformConnection,
): string {
  const who = platform === 'youtube' ? channelTitle || 'channel ready' : accountName || 'account ready';
  return `${platformNames[platform]} connected: ${who}`;
}

export const isConnection = isRecordOf<PlatformConnection>({
  connected: isFlag,
  channelTitle: isOptional(isText),
  accountName: isOptional(isText),
  missingConfig: isOptional(isFlag),
  missingClientSecret: isOptional(isFlag),
  scope: isOptional(isText),
  error: isOptional(isText),
});

export const isPlatformConnections = isRecordOf<PlatformConnections>({
  youtube: isConnection,
  facebook: isConnection,
  tiktok: isConnection,
});

type FacebookPage = { readonly id: string; readonly name: string };

export const isFacebookPage = isRecordOf<FacebookPage>({ id: isText, name: isText });

/** Those on which the connected account may go live. */
export type FacebookPages = {
  readonly pages: readonly FacebookPage[];
  readonly status: string;
  readonly loading: boolean;
};

export const noFacebookPages: FacebookPages = {
  pages: [],
  status: 'Connect Facebook to choose a Page.',
  loading: false,
};
