import { useState } from 'react';
import { messageOf } from '../../../shared/refusal.ts';
import { Button, CheckBox, Panel, Row, Said, Select, TextField } from '../../kit/index.ts';
import { fieldsOf, said } from '../../shell/engine/ask-service.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { askAdministration } from '../engine/ask-administration.ts';
import css from './admin.module.css';
import { useAnswer } from './use-answer.ts';

type CustomerPasswordAccount = {
  readonly email: string;
  readonly has_password: boolean;
  readonly requested_at: string;
};

const unproved = { password: '', verified: false, verificationNote: '' };

export function AdminCustomerPasswordsPanel() {
  const { fetch } = useServices();
  const { value, error, refresh } = useAnswer<{ readonly accounts: readonly CustomerPasswordAccount[] }>(
    'customer-auth',
    'Account security unavailable.',
  );
  const [form, setForm] = useState({ email: '', ...unproved });
  const [link, setLink] = useState('');
  const [news, setNews] = useState({ text: '', hasFailed: false });
  const [isSending, setSending] = useState(false);
  const accounts = value?.accounts ?? [];
  const isComplete = form.email && form.password && form.verified && form.verificationNote.trim().length >= 10;

  const tell = (text: string, hasFailed = false) => setNews({ text, hasFailed });

  async function issue(): Promise<void> {
    setSending(true);
    setLink('');
    try {
      const { setupUrl, message } = await fieldsOf(
        await askAdministration(fetch, 'customer-auth', 'Setup link could not be issued.', { body: form }),
      );
      setLink(said(setupUrl, ''));
      tell(said(message, 'Setup link unavailable.'));
      setForm({ ...form, ...unproved });
    } catch (problem) {
      tell(messageOf(problem, 'Setup link unavailable.'), true);
    } finally {
      setSending(false);
    }
  }

  async function copy(): Promise<void> {
    try {
      await navigator.clipboard.writeText(link);
      tell('Setup link copied. Send only to the verified account owner.');
    } catch {
      tell('Clipboard access denied. Copy the link from the field.', true);
    }
  }

  function choose(email: string): void {
    setForm({ ...form, email, verified: false });
    setLink('');
  }

  return (
    <Panel title="Customer Passwords" tools={<Button onClick={refresh}>Refresh Accounts</Button>}>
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
      <Select label="Account" disabled={isSending} value={form.email} onChange={({ target }) => choose(target.value)}>
        <option value="">Select account</option>
        {accounts.map(({ email }) => (
          <option key={email}>{email}</option>
        ))}
      </Select>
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
      <Said failed={error !== '' || news.hasFailed}>{error || news.text}</Said>
      <p className={css.note}>
        Links expire after 30 minutes and can be used once. Automatic verification emails are not configured.
      </p>
    </Panel>
  );
}
