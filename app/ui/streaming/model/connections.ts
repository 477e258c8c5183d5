/*
 * Holds what is known of each platform's sign-in and of the Facebook Pages on offer, with guards
 * that check data of unknown shape before it is used as these types. The guards nest:
 * `isConnection` judges one entry, and `isPlatformConnections` asks it for each connectable
 * platform. The two constants are valid values for the state with nothing connected.
 */
import { isFlag, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import {
  type ConnectablePlatform,
  forEachPlatform,
  isConnectablePlatform,
  type PlatformStatus,
} from '../../../shared/connectable-platforms.ts';

/** What the service last said about the account's sign-in at a platform. */
export type PlatformConnection = Omit<PlatformStatus, 'signingIn'> & {
  /** The status could not be read. */
  readonly error?: string;
};

export type PlatformConnections = Readonly<Record<ConnectablePlatform, PlatformConnection>>;

export const noConnections: PlatformConnections = forEachPlatform(() => ({ connected: false }));

/**
 * Takes any string, as not every destination's platform need have a sign-in. The guard runs before
 * the lookup, so an unknown name gives false instead of reading `connected` from undefined.
 */
export const isPlatformConnected = (connections: PlatformConnections, platform: string): boolean =>
  isConnectablePlatform(platform) && connections[platform].connected;

export const isConnection = isRecordOf<PlatformConnection>({
  connected: isFlag,
  channelTitle: isOptional(isText),
  accountName: isOptional(isText),
  missingConfig: isOptional(isFlag),
  missingClientSecret: isOptional(isFlag),
  scope: isOptional(isText),
  error: isOptional(isText),
});

export const isPlatformConnections = isRecordOf<PlatformConnections>(forEachPlatform(() => isConnection));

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
