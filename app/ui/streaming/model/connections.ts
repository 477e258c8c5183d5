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

export type PlatformConnections = Readonly<Record<'youtube' | 'facebook' | 'tiktok', PlatformConnection>>;

const notConnected: PlatformConnection = { connected: false };

export const noConnections: PlatformConnections = {
  youtube: notConnected,
  facebook: notConnected,
  tiktok: notConnected,
};

const isConnection = isRecordOf<PlatformConnection>({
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
