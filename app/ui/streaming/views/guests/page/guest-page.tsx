/*
 * Draws the guest's page from the caller's sight: the call while there is an own stream, otherwise
 * a threshold that says why there is none. Submitting the name asks the caller to join, and the
 * view changes when the sight does, not by the form's own doing. The name and the busy flag live
 * here, above both views, so the name typed before a call is still in the field after leaving it.
 */
import { CameraOff, DoorClosed, Link2Off, type LucideIcon, PhoneOff, Video, WifiOff } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { LONGEST_GUEST_NAME } from '../../../../../shared/guest-room.ts';
import { Button } from '../../../../kit/button.tsx';
import { TextField } from '../../../../kit/field.tsx';
import css from '../../../../kit/phone-page.module.css';
import { Notice } from '../../../../kit/signs.tsx';
import { StatusLine } from '../../../../kit/status-line.tsx';
import { useSignal } from '../../../../shell/views/use-signal.ts';
import type { Absence, Caller } from '../../../engine/guests/caller.ts';
import { CallView } from './call-view.tsx';

const OFF = 'Your camera and microphone are off.';

/**
 * Each absence needs an icon, a title and words, or this doesn't compile. The words are chosen by
 * standing alone; the particular problem of a failed attempt is shown under the form.
 */
const absences: Readonly<Record<Absence, readonly [icon: LucideIcon, title: string, words: string]>> = {
  invited: [Video, 'You are invited', 'You wait backstage first. The host decides when you go on air.'],
  refused: [
    CameraOff,
    'Camera and microphone refused',
    'Allow them for this page in your browser’s settings, and join again. A microphone alone will do.',
  ],
  left: [PhoneOff, 'You have left', OFF],
  lost: [WifiOff, 'No connection', `The host can’t be reached any more. ${OFF}`],
  removed: [PhoneOff, 'The host has disconnected you', OFF],
  ended: [DoorClosed, 'The room has ended', OFF],
  invalid: [Link2Off, 'This link is no longer valid', 'Ask the host for a new one.'],
};

/**
 * The form is offered only for these. After removed, ended or invalid the page shows its message
 * with no way to join from it.
 */
const mayJoin: readonly Absence[] = ['invited', 'refused', 'left', 'lost'];

/** The whole page. It takes the kit's controls one by one: the kit's index would bring the console's menus along. */
export function GuestPage({ caller }: { readonly caller: Caller }) {
  const sight = useSignal(caller.sight);
  const [name, setName] = useState('');
  const [busy, setBusy] = useState(false);
  // An own stream is what marks a call, and the check also narrows the type: below it the standing
  // is an Absence and can index the table.
  if (sight.own) {
    return (
      <div className={css.page}>
        <CallView caller={caller} sight={sight} name={name} />
      </div>
    );
  }

  async function join(event: FormEvent): Promise<void> {
    // Without this the browser would submit the form itself and reload the page, losing the caller
    // and the typed name.
    event.preventDefault();
    // A second submit, for instance by the enter key, is dropped while the first join is pending.
    if (busy) return;
    setBusy(true);
    await caller.join(name);
    setBusy(false);
  }
  const [Drawing, title, words] = absences[sight.standing];
  return (
    <div className={css.page}>
      <main className={css.threshold}>
        <Drawing size={36} strokeWidth={1.5} aria-hidden />
        <small>CORVELLAN GUEST</small>
        <h1>{title}</h1>
        <StatusLine>{words}</StatusLine>
        {mayJoin.includes(sight.standing) && (
          <form onSubmit={join}>
            <TextField
              required
              label="Your name"
              size="large"
              autoComplete="name"
              enterKeyHint="go"
              maxLength={LONGEST_GUEST_NAME}
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
            <Button type="submit" tone="primary" size="large" busy={busy}>
              Join backstage
            </Button>
            {sight.problem && <Notice tone="error">{sight.problem}</Notice>}
          </form>
        )}
      </main>
    </div>
  );
}
