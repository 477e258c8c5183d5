/** Where an account can sign in, with what both ends know of a platform: the service, which signs in, and the console. */
export const connectablePlatforms = {
  youtube: { name: 'YouTube', holder: 'channelTitle' },
  facebook: { name: 'Facebook', holder: 'accountName' },
  tiktok: { name: 'TikTok', holder: 'accountName' },
} as const satisfies Readonly<Record<string, PlatformNames>>;

export type ConnectablePlatform = keyof typeof connectablePlatforms;

/** `holder`: the member of the status that says who is connected. */
type PlatformNames = { readonly name: string; readonly holder: 'channelTitle' | 'accountName' };

export const isConnectablePlatform = (platform: string): platform is ConnectablePlatform =>
  Object.hasOwn(connectablePlatforms, platform);

export const connectablePlatformKeys = Object.keys(connectablePlatforms).filter(isConnectablePlatform);

/** One of them for each platform. */
export const forEachPlatform = <T>(make: () => T): Readonly<Record<ConnectablePlatform, T>> => ({
  youtube: make(),
  facebook: make(),
  tiktok: make(),
});

/** What the owner of the program has yet to set before anybody can sign in. */
export type PlatformLack = {
  /** Of the app's credentials, nothing or too little is there. */
  readonly missingConfig?: boolean;
  /** Only the app's secret isn't there. */
  readonly missingClientSecret?: boolean;
};

/** What the service says about an account's sign-in at a platform. */
export type PlatformStatus = PlatformLack & {
  readonly connected: boolean;
  readonly channelTitle?: string;
  readonly accountName?: string;
  /** What the person has allowed. */
  readonly scope?: string;
  /** The sign-in page is open. */
  readonly signingIn?: boolean;
};
