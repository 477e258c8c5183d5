import { type ReactNode, useEffect, useState } from 'react';
import { Button, LinkButton, Row } from '../../../kit/index.ts';
import { askSettings } from '../../../shell/engine/ask-settings.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useServices } from '../../../shell/views/use-services.ts';
import { useRun, useSelected } from '../../../shell/views/use-shell.ts';
import { platformAccounts } from '../../engine/platform-accounts.ts';
import { platformSignIn } from '../../engine/platform-sign-in.ts';
import { type ConnectablePlatform, type PlatformConnection, platformNames } from '../../model/connections.ts';
import { explainTikTokSetup } from '../../operations/connections.ts';
import css from '../streaming.module.css';

const advice: Readonly<Record<ConnectablePlatform, (connection: PlatformConnection) => string>> = {
  youtube({ connected, missingConfig }) {
    if (connected) return 'Saved for YouTube Live setup and channel status.';
    if (missingConfig) return 'Add the Google Client ID and Client Secret to enable connection.';
    return 'Connect the YouTube channel that will host live streams.';
  },
  facebook({ connected, missingConfig, missingClientSecret }) {
    if (connected) return 'Choose a managed Page to prepare Facebook Live.';
    if (missingConfig) return 'Add the Facebook App ID to enable account connection.';
    if (missingClientSecret) return 'Add the Facebook App Secret to complete the account connection after sign-in.';
    return 'Connect the Facebook account that will create live streams.';
  },
  tiktok({ connected, missingConfig, scope }) {
    if (connected) {
      return scope?.includes('video.publish')
        ? 'TikTok authorization active / video publishing approved.'
        : 'TikTok authorization active / video publishing approval pending.';
    }
    if (missingConfig) return 'Add the TikTok Client Key and Client Secret to enable authorization.';
    return 'Authorize TikTok for account access and approved content publishing.';
  },
};

/** The account's sign-ins at the platforms. */
export function PlatformCards() {
  const { youtube, facebook, tiktok } = useSelected(({ streaming }) => streaming.connections);
  const accounts = useEngine(platformAccounts);
  const signIn = useEngine(platformSignIn);
  const connect = (platform: ConnectablePlatform, words: string) => (
    <Button onClick={() => signIn.connect(platform)}>{words}</Button>
  );
  return (
    <>
      <PlatformCard platform="youtube" connection={youtube} onDisconnect={accounts.disconnectYouTube}>
        {!youtube.connected && connect('youtube', 'Connect YouTube')}
      </PlatformCard>
      <PlatformCard platform="facebook" connection={facebook} onDisconnect={accounts.disconnectFacebook}>
        {connect('facebook', facebook.connected ? 'Reconnect Facebook / grant Pages' : 'Connect Facebook')}
        <LinkButton href="/privacy">Privacy</LinkButton>
        <LinkButton href="/data-deletion">Data deletion</LinkButton>
      </PlatformCard>
      <PlatformCard platform="tiktok" connection={tiktok} onDisconnect={accounts.disconnectTikTok}>
        {!tiktok.connected && (tiktok.missingConfig ? <TikTokSetup /> : connect('tiktok', 'Connect TikTok'))}
      </PlatformCard>
    </>
  );
}

type PlatformCardProps = {
  readonly platform: ConnectablePlatform;
  readonly connection: PlatformConnection;
  readonly onDisconnect: () => void;
  readonly children: ReactNode;
};

function PlatformCard({ platform, connection, onDisconnect, children }: PlatformCardProps) {
  const accounts = useEngine(platformAccounts);
  const { connected, channelTitle, accountName, error } = connection;
  const name = platformNames[platform];
  return (
    <section aria-label={`${name} account`} className={css.card}>
      <h3 className={css.title}>{connected ? channelTitle || accountName || `${name} connected` : `${name} API`}</h3>
      <p className={css.hint}>{advice[platform](connection)}</p>
      {error && <p className={css.warning}>{error}</p>}
      <Row wrap>
        {connected && <Button onClick={() => accounts.check(platform)}>Refresh</Button>}
        {connected && <Button onClick={onDisconnect}>Disconnect</Button>}
        {children}
      </Row>
    </section>
  );
}

function TikTokSetup() {
  const { fetch } = useServices();
  const [address, setAddress] = useState<string>();
  useEffect(() => void askSettings(fetch).then((told) => setAddress(told.tiktokDeveloperAddress)), [fetch]);
  return (
    <>
      <Button onClick={useRun(explainTikTokSetup)}>Setup TikTok API</Button>
      <LinkButton href={address}>Open TikTok Developer App</LinkButton>
    </>
  );
}
