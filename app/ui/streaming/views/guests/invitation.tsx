/*
 * Gives the host the ways to hand out one guest link: the clipboard, a QR code, or an email or
 * text draft. Link, reach and relay come from the room passed in as a prop, while copying,
 * drafting in the desktop program and replacing the link go through the guest engine. Copying and
 * drafting run inside the engine's status.attempt with a fallback text for failure. The only state
 * held here is whether the QR code is open.
 */
import { useState } from 'react';
import { invitationDraft } from '../../../../shared/guest-room.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import { Button, LinkButton, Notice, QrCode, Row, TextField } from '../../../kit/index.ts';
import { bringIntoSight } from '../../../kit/use-in-sight.ts';
import { ReachNotes } from '../../../shell/views/reach-notes.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useServices } from '../../../shell/views/use-services.ts';
import { guestHost } from '../../engine/guests/guest-host.ts';
import type { GuestRoomSight } from '../../engine/guests/guest-room-sight.ts';
import streaming from '../streaming.module.css';
import css from './guests.module.css';

/**
 * The room can't be null here, so the caller has to check that one exists before it renders the
 * invitation.
 */
type InvitationProps = { readonly room: NonNullable<GuestRoomSight['room']>; readonly busy: boolean };

export function Invitation({ room: { link, reach, relay }, busy }: InvitationProps) {
  const host = useEngine(guestHost);
  const [showsCode, setShowsCode] = useState(false);
  // The write is awaited inside the attempt, so a clipboard refusal rejects the whole action and
  // the success sentence is returned only after the link has been written.
  const copy = () =>
    host.status.attempt(async () => {
      await navigator.clipboard.writeText(link);
      return 'Invitation link copied. Share it with your guests.';
    }, 'Copy blocked by browser permissions');
  return (
    <div className={streaming.card}>
      <TextField readOnly label="Guest invitation link" value={link} onFocus={({ target }) => target.select()} />
      <div className={css.ways}>
        <Button tone="primary" onClick={copy}>
          Copy invitation link
        </Button>
        <Button aria-expanded={showsCode} onClick={() => setShowsCode(!showsCode)}>
          {showsCode ? 'Hide QR code' : 'Show QR code'}
        </Button>
        <Draft kind="email" link={link} busy={busy}>
          Email invitation
        </Draft>
        <Draft kind="sms" link={link} busy={busy}>
          Text invitation
        </Draft>
      </div>
      {showsCode && <InvitationQrCode link={link} />}
      <ReachNotes reach={reach} />
      {!relay && (
        <Notice>
          Direct guest connections enabled. A TURN relay is not configured, so guests on restrictive networks may be
          unable to connect.
        </Notice>
      )}
      <p className={streaming.hint}>
        Link expires in 24 hours. Connected capacity depends on your computer and bandwidth. Guests affect the stream
        and recording feed; camera/microphone access requires each guest’s permission. Use headphones and start the host
        audio feed in Streaming for talkback.
      </p>
      <Row>
        <Button disabled={busy} onClick={() => host.replaceInvitation()}>
          Replace invitation link
        </Button>
      </Row>
    </div>
  );
}

/**
 * The figure is mounted only while the code is shown, so the ref callback runs at each opening,
 * when the figure has just entered the page.
 */
function InvitationQrCode({ link }: { readonly link: string }) {
  return (
    <figure ref={bringIntoSight} className={css.code}>
      <QrCode text={link} label="Scan to open guest invitation" size={240} />
      <figcaption className={streaming.hint}>
        Scan with your phone camera. Guests join backstage after granting camera and microphone permission.
      </figcaption>
    </figure>
  );
}

type DraftProps = {
  readonly kind: 'email' | 'sms';
  readonly link: string;
  readonly busy: boolean;
  readonly children: string;
};

/** The desktop program follows no link out of its windows: its host opens the draft. */
function Draft({ kind, link, busy, children }: DraftProps) {
  // Both hooks run before the early return, which keeps their order the same with or without a
  // bridge.
  const [host, { bridge }] = [useEngine(guestHost), useServices()];
  // Without a bridge the draft is a plain link whose address is built from the kind and the
  // invitation link; nothing goes through the engine's status.
  if (!bridge) return <LinkButton href={invitationDraft(kind, link)}>{children}</LinkButton>;
  // Success is turned into undefined, so nothing the bridge answers reaches the status. A failure
  // is wrapped again as a Refusal that keeps only its message.
  const share = () =>
    bridge.shareGuestInvitation({ kind, url: link }).then(
      () => undefined,
      ({ message }: Error) => Promise.reject(new Refusal(message)),
    );
  return (
    <Button disabled={busy} onClick={() => host.status.attempt(share, 'Guest action failed')}>
      {children}
    </Button>
  );
}
