/*
 * The operator's side of pairing: switch Remote on, show a code for phones to scan, then approve
 * or remove the phones that ask. Everything shown comes from the host's state signal, and the
 * buttons call the host and wait for that signal to change. Without a session there is just the
 * enable button; with one come the pairing block, the phones and the button that disables it all.
 * The pairing block watches the clock itself, since a link runs out without any event from the
 * host.
 */
import { useEffect, useState } from 'react';
import { Button, Column, Dialog, QrCode, Row, Spinner, StatusLine } from '../../kit/index.ts';
import { ReachNotes } from '../../shell/views/reach-notes.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { remoteHost } from '../engine/remote-host.ts';
import { type KeptSession, pairingLink } from '../model/pairing.ts';
import { RemoteDeviceRow } from './remote-device-row.tsx';
import css from './setup.module.css';

export default function RemoteDialog({ onClose }: { readonly onClose: () => void }) {
  const host = useEngine(remoteHost);
  const { session, devices } = useSignal(host.state);
  // The dialog, its device rows and the pairing block all go by this one status, so while one
  // action runs the buttons that would change the session or a phone are disabled.
  const { isBusy: busy } = useSignal(host.status);
  // Stopping the context menu event in the column keeps it from handlers further up the React
  // tree, which would also receive it from a dialog drawn through a portal.
  return (
    <Dialog
      open
      onClose={onClose}
      width={620}
      label="Remote control setup"
      closeLabel="Close Remote setup"
      overline="CORVELLAN REMOTE"
      title="Share control with your team"
    >
      <Column gap={12} onContextMenu={(click) => click.stopPropagation()}>
        <p className={css.lead}>
          Each phone needs your approval. The computer keeps running the show and stays on your selected tab.
        </p>
        {session ? (
          <>
            <PairingBlock session={session} />
            {devices.length === 0 && <p className={css.nobody}>No phones paired yet.</p>}
            <ul aria-label="Phones" className={css.devices}>
              {devices.map((device) => (
                <RemoteDeviceRow key={device.id} device={device} busy={busy} />
              ))}
            </ul>
            <Row>
              <Button disabled={busy} onClick={() => host.disable()}>
                Disable all Remote control
              </Button>
            </Row>
          </>
        ) : (
          <Row>
            <Button tone="primary" size="large" disabled={busy} onClick={() => host.enable()}>
              Enable Remote
            </Button>
          </Row>
        )}
        <StatusLine of={host.status} />
        <p className={css.note}>
          Same network required. Queue, lighting, audio and guest controls only. Remote cannot start a broadcast, change
          accounts, patch hardware or arm DMX.
        </p>
      </Column>
    </Dialog>
  );
}

/**
 * Tells whether a moment in epoch milliseconds has come, and renders again by itself when it does,
 * at most about a second late while the timer runs on time.
 */
function useHasPassed(time: number): boolean {
  // Date.now is passed and not called, so React calls it for the first render only.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    // By the clock, not by one long timer, which stands still while the computer sleeps.
    const looking = setInterval(() => setNow(Date.now()), 1000);
    // Without this the timer would go on ticking after the block has gone, as when Remote is
    // disabled.
    return () => clearInterval(looking);
  }, []);
  // Compared at each render and not stored, so a new session with a later end counts as valid at
  // once, with no reset. The exact moment itself already counts as passed.
  return now >= time;
}

function PairingBlock({ session }: { readonly session: KeptSession }) {
  const host = useEngine(remoteHost);
  const { reach, connected } = useSignal(host.state);
  const { isBusy: busy } = useSignal(host.status);
  const hasExpired = useHasPassed(session.linkEndsAt);
  // The code and the copy button both hang on this link. It is undefined while the address is
  // still being opened, when the reach reports a problem, and once the time is up; the text in
  // place of the code tells these cases apart, with expiry named first.
  const link = reach && !reach.problem && !hasExpired ? pairingLink(reach.origin, session) : undefined;

  const copy = (text: string) =>
    host.status.attempt(async () => {
      // Called inside the async function so that both kinds of failure reach attempt as a
      // rejection: a refused permission, and a missing clipboard object, which would otherwise
      // throw straight out of the click.
      await navigator.clipboard.writeText(text);
      return 'Pairing link copied';
    }, 'Clipboard unavailable; use the QR code.');

  return (
    <div className={css.pairing}>
      {link ? (
        <QrCode text={link} label="Scan to pair a Remote phone" />
      ) : (
        <p className={css.noCode}>
          {hasExpired && 'This code has expired. Approved phones stay connected.'}
          {!hasExpired && (reach ? 'No phone can connect now.' : <Spinner>Opening</Spinner>)}
        </p>
      )}
      <Column gap={8}>
        <strong className={css.connection} data-connected={connected}>
          {connected ? 'Computer connected' : 'Connecting… controls pause if disconnected'}
        </strong>
        <p>Scan with the phone camera, enter a name, then approve it below.</p>
        {reach && (
          <>
            <p className={css.note}>
              Phones need the same network as this computer: <span className={css.address}>{reach.origin}</span>
            </p>
            <ReachNotes reach={reach} />
          </>
        )}
        <Row wrap style={{ marginTop: 'auto' }}>
          <Button disabled={!link} onClick={() => link && copy(link)}>
            Copy pairing link
          </Button>
          <Button tone={hasExpired ? 'primary' : 'plain'} disabled={busy} onClick={() => host.invite()}>
            New QR code
          </Button>
        </Row>
      </Column>
    </div>
  );
}
