/*
 * Lists customer accounts with their password state and lets an administrator issue a setup link
 * for one of them. `useAnswer` loads the accounts and supplies the `status` in which issuing and
 * copying also report, so one status line serves all three. The form gathers the account and the
 * proof of ownership; `issue` posts it whole, then shows the returned link and blanks the proof.
 */
import { useState } from 'react';
import { Button, CheckBox, Choice, Panel, Row, StatusLine, TextField } from '../../kit/index.ts';
import { fieldsOf, said } from '../../shell/engine/ask-service.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { askAdministration } from '../engine/ask-administration.ts';
import css from './admin.module.css';
import { useAnswer } from './use-answer.ts';

type CustomerPasswordAccount = {
  readonly email: string;
  readonly has_password: boolean;
  /**
   * Tested only for being truthy: the list then adds "(setup requested)" and never prints the
   * value itself.
   */
  readonly requested_at: string;
};

/**
 * The part of the form that has to be given anew for each link. Spread over the form after a
 * successful issue, it clears the password, the tick and the note but leaves the email selected.
 */
const unproved = { password: '', verified: false, verificationNote: '' };

export function AdminCustomerPasswordsPanel() {
  const { fetch } = useServices();
  const { value, status, refresh } = useAnswer<{ readonly accounts: readonly CustomerPasswordAccount[] }>(
    'customer-auth',
    'Account security unavailable.',
  );
  const [form, setForm] = useState({ email: '', ...unproved });
  const [link, setLink] = useState('');
  const { isBusy } = useSignal(status);
  // Kept apart from `isBusy`, which also covers loading the accounts. Only a running `issue` locks
  // the account choice and the create button, so a refresh of the list doesn't interrupt filling
  // in the form.
  const [isSending, setSending] = useState(false);
  const accounts = value?.accounts ?? [];
  // The note is measured without its outer spaces: nine letters padded with blanks still count as
  // 9 and keep the button disabled. The chain may yield a string instead of a boolean, so use it
  // only as a condition.
  const isComplete = form.email && form.password && form.verified && form.verificationNote.trim().length >= 10;

  async function issue(): Promise<void> {
    setSending(true);
    // The former link goes before the request starts, so a failed attempt can't leave a link on
    // show that belongs to an earlier one.
    setLink('');
    await status.attempt(async () => {
      const { setupUrl, message } = await fieldsOf(
        await askAdministration(fetch, 'customer-auth', 'Setup link could not be issued.', { body: form }),
      );
      setLink(said(setupUrl, ''));
      // `form` is the one captured at the click. Its email is still current, because the account
      // choice is disabled while sending.
      setForm({ ...form, ...unproved });
      return said(message, 'Setup link unavailable.');
    }, 'Setup link unavailable.');
    setSending(false);
  }

  const copy = () =>
    status.attempt(async () => {
      // The browser may reject this, for instance when permission is denied. The link then stays
      // in its read-only field for copying by hand, as the failure message says.
      await navigator.clipboard.writeText(link);
      return 'Setup link copied. Send only to the verified account owner.';
    }, 'Clipboard access denied. Copy the link from the field.');

  // Ownership is confirmed for one account at a time, so a tick given for the first account
  // doesn't carry over to the second. The shown link goes too, since it belongs to the former
  // choice. Password and note are kept.
  function choose(email: string): void {
    setForm({ ...form, email, verified: false });
    setLink('');
  }

  const tools = (
    <Button disabled={isBusy} onClick={refresh}>
      Refresh Accounts
    </Button>
  );
  return (
    <Panel title="Customer Passwords" tools={tools}>
      <ul className={css.rows}>
        {accounts.map(({ email, has_password, requested_at }) => (
          <li key={email}>
            <span>
              {email}
              {requested_at && ' (setup requested)'}
            </span>{' '}
            {has_password ? 'Password protected' : 'First password required'}
          </li>
        ))}
      </ul>
      <Choice
        label="Account"
        disabled={isSending}
        of={[['', 'Select account'], ...accounts.map(({ email }) => email)]}
        value={form.email}
        onValue={choose}
      />
      <TextField
        type="password"
        label="Administrator password"
        autoComplete="current-password"
        value={form.password}
        onChange={({ target }) => setForm({ ...form, password: target.value })}
      />
      <TextField
        label="Ownership verification note"
        placeholder="How you confirmed this is the account owner"
        maxLength={500}
        value={form.verificationNote}
        onChange={({ target }) => setForm({ ...form, verificationNote: target.value })}
      />
      <CheckBox
        label="I confirmed ownership through a trusted contact or purchase verification, not just an entered email."
        checked={form.verified}
        onChange={({ target }) => setForm({ ...form, verified: target.checked })}
      />
      <Row>
        <Button tone="primary" disabled={isSending || !isComplete} onClick={() => void issue()}>
          {isSending ? 'Creating...' : 'Create Single-Use Password Setup Link'}
        </Button>
      </Row>
      {link && (
        <Row>
          <TextField grow readOnly type="password" aria-label="Private password setup link" value={link} />
          <Button onClick={() => void copy()}>Copy Setup Link</Button>
        </Row>
      )}
      <StatusLine of={status} />
      <p className={css.note}>
        Links expire after 30 minutes and can be used once. Automatic verification emails are not configured.
      </p>
    </Panel>
  );
}
