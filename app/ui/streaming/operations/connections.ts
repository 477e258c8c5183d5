import { type ConnectablePlatform, connectablePlatforms } from '../../../shared/connectable-platforms.ts';
import type { Operation } from '../../shell/operation.ts';
import { accountWords, connectedLine, missingSecret } from '../model/account-words.ts';
import { noFacebookPages, type PlatformConnection } from '../model/connections.ts';
import { hasUrlAndKey } from '../model/destination.ts';
import type { StreamingState } from '../model/streaming-state.ts';
import { changeStreaming } from './change-streaming.ts';

function statusOf(platform: ConnectablePlatform, connection: PlatformConnection): string | undefined {
  const { connected, missingClientSecret, missingConfig } = connection;
  if (connected) return connectedLine(platform, connection);
  if (missingClientSecret) return missingSecret(platform);
  return missingConfig ? accountWords[platform].missingConfig : undefined;
}

/** Where keys are entered by hand, the destinations owe nothing to the connection. */
const destinationsAfter = ({ destinations }: StreamingState, platform: ConnectablePlatform, connected: boolean) =>
  destinations.map((destination) =>
    destination.platform === platform && accountWords[platform].givesKeys
      ? { ...destination, connected: connected && hasUrlAndKey(destination) }
      : destination,
  );

/** What the service says about a platform. */
export const takeConnection: Operation<
  [platform: ConnectablePlatform, connection: PlatformConnection, isUnasked?: boolean]
> = (state, moment, platform, connection, isUnasked) => {
  const { streaming } = state;
  return changeStreaming(state, moment, {
    connections: { ...streaming.connections, [platform]: connection },
    ...(!isUnasked && { status: statusOf(platform, connection) ?? streaming.status }),
    ...(connection.connected && { destinations: destinationsAfter(streaming, platform, true) }),
    ...(platform === 'facebook' && !connection.connected && { facebookPages: noFacebookPages }),
  });
};

export const markUnchecked: Operation<[platform: ConnectablePlatform]> = (state, moment, platform) => {
  const { connections } = state.streaming;
  const error = `Could not check ${connectablePlatforms[platform].name} connection`;
  return changeStreaming(state, moment, {
    connections: { ...connections, [platform]: { ...connections[platform], error } },
  });
};

export const markDisconnected: Operation<[platform: ConnectablePlatform]> = (state, moment, platform) => {
  const status = `${connectablePlatforms[platform].name} disconnected`;
  return changeStreaming(state, moment, {
    connections: { ...state.streaming.connections, [platform]: { connected: false } },
    destinations: destinationsAfter(state.streaming, platform, false),
    status,
    ...(platform === 'facebook' && { facebookPages: { ...noFacebookPages, status } }),
  });
};

export const explainTikTokSetup: Operation = (state, moment) => {
  const error = 'Add TIKTOK_CLIENT_KEY and TIKTOK_CLIENT_SECRET in the Site runtime environment before connecting.';
  return changeStreaming(state, moment, {
    connections: { ...state.streaming.connections, tiktok: { connected: false, missingConfig: true, error } },
    status: 'TikTok API setup required: add the Client Key and Client Secret first',
  });
};
