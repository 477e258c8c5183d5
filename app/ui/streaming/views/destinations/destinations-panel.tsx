/*
 * Draws the window panel that lists the streaming destinations and adds new ones. The list and the
 * connections come from the shell's streaming state; whether the platform picker is open is state
 * of this component alone. Picking a platform runs the add operation, and the new card appears
 * through the changed state, not through anything kept here.
 */
import { useState } from 'react';
import { connectablePlatformKeys } from '../../../../shared/connectable-platforms.ts';
import { Badge, Button, Column, EmptyState, Grid, Tile } from '../../../kit/index.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import { connectedLine } from '../../model/account-words.ts';
import { isPlatformConnected } from '../../model/connections.ts';
import type { StreamPlatform } from '../../model/destination.ts';
import { streamPlatforms } from '../../model/platforms.ts';
import { shownDestinations } from '../../model/streaming-state.ts';
import { addStreamDestination } from '../../operations/destinations.ts';
import css from '../streaming.module.css';
import { StreamDestinationCard } from './destination-card.tsx';
import { PlatformCards } from './platform-cards.tsx';

export function DestinationsPanel() {
  const shell = useShell();
  const streaming = useSelected((state) => state.streaming);
  // Kept in the component, so the picker is closed again whenever the panel is mounted anew.
  const [isPicking, setPicking] = useState(false);
  const { connections } = streaming;
  // The badge, the cards, the empty message and the tone of the + button all go by this one list,
  // so they agree with each other.
  const listed = shownDestinations(streaming);
  // Goes through the connectable platforms, not the destinations: an account is told of here even
  // when no destination uses it.
  const connected = connectablePlatformKeys.filter((platform) => connections[platform].connected);
  // Closes the picker after adding, so a second destination takes another press of +.
  const add = (platform: StreamPlatform) => {
    shell.run(addStreamDestination, platform);
    setPicking(false);
  };
  // With nothing listed, the + button takes the primary tone and the empty message shows until the
  // picker opens in its place. A tile's "Connected" is information only: pressing it adds a
  // destination just as the others do. The account cards are part of the picker, so they can be
  // reached only while it is open.
  return (
    <WindowPanel
      id="streaming-destinations"
      label="Destinations"
      overline="Streaming"
      title="Destinations"
      tools={
        <>
          <span className={css.spare}>
            <Badge>{listed.length === 1 ? '1 destination' : `${listed.length} destinations`}</Badge>
          </span>
          <Button
            icon
            tone={listed.length === 0 ? 'primary' : 'plain'}
            title="Add streaming destination"
            aria-label="Add streaming destination"
            aria-expanded={isPicking}
            onClick={() => setPicking(!isPicking)}
          >
            +
          </Button>
        </>
      }
    >
      {connected.length > 0 && (
        <Column gap={0} role="group" aria-label="Connected streaming accounts">
          {connected.map((platform) => (
            <p key={platform} className={css.good}>
              {connectedLine(platform, connections[platform])}
            </p>
          ))}
        </Column>
      )}
      {isPicking && (
        <>
          <Grid least={120}>
            {streamPlatforms.map(({ platform, name }) => (
              <Tile
                key={platform}
                title={name}
                detail={isPlatformConnected(connections, platform) ? 'Connected' : 'Add destination'}
                onClick={() => add(platform)}
              />
            ))}
          </Grid>
          <PlatformCards />
        </>
      )}
      {listed.map((destination) => (
        <StreamDestinationCard key={destination.id} destination={destination} />
      ))}
      {listed.length === 0 && !isPicking && (
        <EmptyState title="No streaming destinations selected">
          Use + to add YouTube, Facebook, TikTok, Twitch, or a custom RTMP destination.
        </EmptyState>
      )}
    </WindowPanel>
  );
}
