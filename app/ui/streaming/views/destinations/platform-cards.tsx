/*
 * Draws a card for each connectable platform, where the user signs in, refreshes or disconnects
 * the account. A card reads its connection from the shell's streaming state and leaves the work to
 * two engines: one starts the sign-in, the other checks and disconnects. What differs between
 * platforms lies in a table of small components, so the card itself has no branch by platform.
 */
import { type ReactNode, useEffect, useState } from 'react';
import {
  type ConnectablePlatform,
  connectablePlatformKeys,
  connectablePlatforms,
} from '../../../../shared/connectable-platforms.ts';
import { Button, LinkButton, Row } from '../../../kit/index.ts';
import { askSettings } from '../../../shell/engine/ask-settings.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useServices } from '../../../shell/views/use-services.ts';
import { useRun, useSelected } from '../../../shell/views/use-shell.ts';
import { platformAccounts } from '../../engine/platform-accounts.ts';
import { platformSignIn } from '../../engine/platform-sign-in.ts';
import { accountWords } from '../../model/account-words.ts';
import type { PlatformConnection } from '../../model/connections.ts';
import { explainTikTokSetup } from '../../operations/connections.ts';
import css from '../streaming.module.css';

type ToolsProps = { readonly connection: PlatformConnection };

/** What stands on a platform's card beside "Refresh" and "Disconnect". */
const tools: Readonly<Record<ConnectablePlatform, (props: ToolsProps) => ReactNode>> = {
  // Once connected this gives `false`, which React draws as nothing.
  youtube: ({ connection }) => !connection.connected && <ConnectButton platform="youtube" />,
  // Facebook keeps its sign-in button after connecting, because signing in again is how further
  // Pages are granted. Before that, the child is `false` and ConnectButton falls back to its own
  // words.
  facebook: ({ connection }) => (
    <>
      <ConnectButton platform="facebook">{connection.connected && 'Reconnect Facebook / grant Pages'}</ConnectButton>
      <LinkButton href="/privacy">Privacy</LinkButton>
      <LinkButton href="/data-deletion">Data deletion</LinkButton>
    </>
  ),
  // Three cases: connected draws nothing, missing configuration draws the setup help, and
  // otherwise the sign-in button stands here.
  tiktok: ({ connection: { connected, missingConfig } }) =>
    !connected && (missingConfig ? <TikTokSetup /> : <ConnectButton platform="tiktok" />),
};

/** The account's sign-ins at the platforms. */
export const PlatformCards = () =>
  connectablePlatformKeys.map((platform) => <PlatformCard key={platform} platform={platform} />);

function PlatformCard({ platform }: { readonly platform: ConnectablePlatform }) {
  const accounts = useEngine(platformAccounts);
  const connection = useSelected(({ streaming }) => streaming.connections[platform]);
  const { connected, error } = connection;
  // `holder` is the name of the connection's field that tells whose account it is; it differs by
  // platform, so it is looked up and then used as a key.
  const { name, holder } = connectablePlatforms[platform];
  // The capital letter matters: JSX takes a lower-case tag for an HTML element, not for a
  // component held in a variable.
  const Tools = tools[platform];
  // The title is the account holder if connected and known, the platform's name with "connected"
  // if the holder is empty, and the name with "API" if there is no connection.
  return (
    <section aria-label={`${name} account`} className={css.card}>
      <h3 className={css.title}>{connected ? connection[holder] || `${name} connected` : `${name} API`}</h3>
      <p className={css.hint}>{accountWords[platform].advice(connection)}</p>
      {error && <p className={css.warning}>{error}</p>}
      <Row wrap>
        {connected && <Button onClick={() => accounts.check(platform)}>Refresh</Button>}
        {connected && <Button onClick={() => accounts.disconnect(platform)}>Disconnect</Button>}
        <Tools connection={connection} />
      </Row>
    </section>
  );
}

type ConnectButtonProps = { readonly platform: ConnectablePlatform; readonly children?: ReactNode };

/**
 * `||` and not `??` picks the words, since a caller may pass `false` as the child, and `??` would
 * let that through as an empty button.
 */
function ConnectButton({ platform, children }: ConnectButtonProps) {
  const signIn = useEngine(platformSignIn);
  return (
    <Button onClick={() => signIn.connect(platform)}>
      {children || `Connect ${connectablePlatforms[platform].name}`}
    </Button>
  );
}

function TikTokSetup() {
  const { fetch } = useServices();
  // Undefined until the settings have answered, so the link has no target at first.
  const [address, setAddress] = useState<string>();
  // `void` makes the effect return nothing; React would otherwise take the returned promise for a
  // cleanup function. The settings are asked for again only if `fetch` itself changes.
  useEffect(() => void askSettings(fetch).then((told) => setAddress(told.tiktokDeveloperAddress)), [fetch]);
  return (
    <>
      <Button onClick={useRun(explainTikTokSetup)}>Setup TikTok API</Button>
      <LinkButton href={address}>Open TikTok Developer App</LinkButton>
    </>
  );
}
