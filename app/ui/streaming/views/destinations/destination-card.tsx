/*
 * Draws one stream destination as a card: a head row with the enable box, its state and the fold
 * button, then a summary line and, while unfolded, the settings fields and the actions. The
 * destination comes in as a prop; delivery, connections and folding are read from the shell's
 * streaming state. Edits go back as operations run on the shell with the destination's id, while
 * checking and preparing are asked of the engines.
 */
import { Minus, Plus } from 'lucide-react';
import { isConnectablePlatform } from '../../../../shared/connectable-platforms.ts';
import { Button, CheckBox, Icon, Notice, Row, withDeleteConfirmation } from '../../../kit/index.ts';
import { names } from '../../../kit/names.ts';
import { tellCutWords } from '../../../kit/tell-cut-words.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { broadcaster } from '../../engine/broadcaster.ts';
import { liveEvents } from '../../engine/live-events.ts';
import { accountWords } from '../../model/account-words.ts';
import { isPlatformConnected } from '../../model/connections.ts';
import { withAdvice } from '../../model/delivery.ts';
import { type StreamDestination, streamDestinationProblem } from '../../model/destination.ts';
import { isFolded, isSending } from '../../model/streaming-state.ts';
import { removeDestination, toggleDestinationCollapsed, updateDestination } from '../../operations/destinations.ts';
import { deliveryWords } from '../signs.tsx';
import css from '../streaming.module.css';
import { DestinationFields } from './destination-fields.tsx';

type CardProps = { readonly destination: StreamDestination };

export function StreamDestinationCard({ destination }: CardProps) {
  const shell = useShell();
  const { id, name, enabled } = destination;
  const collapsed = useSelected(({ streaming }) => isFolded(streaming, destination));
  // Deliveries are kept by destination id. With no entry for this one, `data-state` is left out
  // and Readiness stands where the delivery's state would be.
  const delivery = useSelected(({ streaming }) => streaming.deliveries[id]);
  // `collapsed || undefined` drops the attribute when the card is open; a plain false would be
  // written as data-folded="false", which a bare [data-folded] selector still matches.
  return (
    <section aria-label={name} className={css.card} data-folded={collapsed || undefined} data-state={delivery?.state}>
      <Row>
        <CheckBox
          grow
          label={<strong>{name}</strong>}
          checked={enabled}
          onChange={({ target }) => shell.run(updateDestination, id, { enabled: target.checked })}
        />
        {delivery ? (
          <span className={delivery.state === 'sending' ? css.good : css.warning}>{deliveryWords[delivery.state]}</span>
        ) : (
          <Readiness destination={destination} />
        )}
        <Button
          icon
          tone="quiet"
          title={collapsed ? 'Show destination settings' : 'Minimize destination settings'}
          aria-label={collapsed ? `Expand ${name} settings` : `Minimize ${name} settings`}
          onClick={useRun(toggleDestinationCollapsed, id)}
        >
          <Icon of={collapsed ? Plus : Minus} />
        </Button>
      </Row>
      {delivery?.reason && <Notice tone="warn">{withAdvice(delivery)}</Notice>}
      <Summary destination={destination} />
      {!collapsed && <DestinationFields destination={destination} />}
      {!collapsed && <Actions destination={destination} />}
    </section>
  );
}

/**
 * Tells how near a destination without a delivery is to sending. Enabled, without a problem and
 * with the encoder offline, it reads "Settings saved / encoder offline" in the warning colour;
 * switched off, it reads "not enabled", followed by the settings problem if there is one, in the
 * quieter hint colour.
 */
function Readiness({ destination }: CardProps) {
  const encoderReady = useSelected(({ streaming }) => streaming.encoderReady);
  // An enabled destination puts `false` in the first place, and the filter removes it, so that the
  // length counts real problems and the join prints no stray word.
  const problems = [!destination.enabled && 'not enabled', streamDestinationProblem(destination)].filter(Boolean);
  if (problems.length === 0 && encoderReady) return <span className={css.good}>Ready to send</span>;
  return (
    <span className={destination.enabled ? css.warning : css.hint}>
      {problems.join(', ') || 'Settings saved / encoder offline'}
    </span>
  );
}

/**
 * Joins the main settings into one line, which stays visible when the card is folded. A
 * destination with visibility "page", mode "now" and no title begins "page / go live now ·
 * Untitled broadcast".
 */
function Summary({ destination }: CardProps) {
  const { name, platform, visibility, scheduleMode, scheduledAt, broadcastTitle } = destination;
  const connected = useSelected(({ streaming }) => isPlatformConnected(streaming.connections, platform));
  // Both the mode and a time are needed: an empty time would print as "Invalid Date". A time
  // without a zone, as a datetime-local field gives it, is read in the browser's own zone.
  const start = scheduleMode === 'scheduled' && scheduledAt ? new Date(scheduledAt).toLocaleString() : 'go live now';
  const account = connected ? `${name} account connected and saved` : `${name} account not connected`;
  // The platform check has to come first: it narrows the platform to one that `accountWords` has
  // an entry for. Where this is false, the line leaves the account out.
  const hasAccount = isConnectablePlatform(platform) && accountWords[platform].givesKeys;
  const parts = [`${visibility} / ${start}`, broadcastTitle || 'Untitled broadcast', ...(hasAccount ? [account] : [])];
  return (
    <p className={names(css.hint, css.summary)} onPointerEnter={tellCutWords}>
      {parts.join(' · ')}
    </p>
  );
}

/**
 * Offers what can be done with the destination. Preparing needs a connected account and is offered
 * for YouTube and Facebook; checking and removing are there for any platform.
 */
function Actions({ destination }: CardProps) {
  const { id, name, platform, scheduleMode, facebookPageId } = destination;
  const [sender, events] = [useEngine(broadcaster), useEngine(liveEvents)];
  const streaming = useSelected((state) => state.streaming);
  const connected = isPlatformConnected(streaming.connections, platform);
  const preparing = streaming.preparingIds.includes(id);
  // A saved Page id alone is not enough. It has to be among the Pages now in the state, or the
  // Facebook button stays disabled.
  const hasPage = streaming.facebookPages.pages.some((page) => page.id === facebookPageId);
  // Facebook is prepared for an immediate start only, and not while this destination is being
  // prepared or is sending. `useRun` is called within the JSX of the Remove button, so that button
  // has to stay outside any condition, or the order of hooks would change between renders.
  return (
    <Row wrap>
      {connected && platform === 'youtube' && (
        <Button busy={preparing} onClick={() => events.prepareYouTubeLive(id)}>
          Prepare YouTube Live
        </Button>
      )}
      {connected && platform === 'facebook' && (
        <Button
          disabled={!hasPage || preparing || scheduleMode !== 'now' || isSending(streaming, destination)}
          onClick={() => events.prepareFacebookLive(id)}
        >
          {preparing ? 'Preparing Facebook Live…' : 'Prepare Facebook Live'}
        </Button>
      )}
      <Button onClick={() => sender.checkDestinationSettings(id)}>Check Settings</Button>
      <Button
        tone="quiet"
        style={{ marginLeft: 'auto' }}
        onClick={withDeleteConfirmation(useRun(removeDestination, id), `Remove ${name}`)}
      >
        Remove
      </Button>
    </Row>
  );
}
