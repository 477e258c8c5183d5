import type { RecoveryOverview } from '../../../shared/recovery-backup.ts';
import { Button, Disclosure, Notice, Panel, Row, TextField } from '../../kit/index.ts';
import { download } from '../../shell/engine/download.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { recoveryBackup } from '../engine/recovery-backup.ts';
import { OWNER_CHECKLIST_NAME, ownerChecklist } from '../model/owner-checklist.ts';
import css from './admin.module.css';
import { useAnswer } from './use-answer.ts';

const fields = [
  ['password', 'Administrator password', 'current-password'],
  ['passphrase', 'New backup passphrase (16+ characters)', 'new-password'],
  ['confirmation', 'Confirm backup passphrase', 'new-password'],
] as const;

const downloadOwnerChecklist = () =>
  download(new Blob([ownerChecklist], { type: 'text/markdown' }), OWNER_CHECKLIST_NAME);

export function AdminRecoveryPanel() {
  const backup = useEngine(recoveryBackup);
  const [form, message, lastBackup] = [useSignal(backup.form), useSignal(backup.message), useSignal(backup.lastBackup)];
  const { value: overview, error, refresh } = useAnswer<RecoveryOverview>('recovery', 'Checks unavailable.');
  const isBusy = message.kind === 'busy';
  const tools = (
    <Row>
      <Button onClick={downloadOwnerChecklist}>Download Owner Guide</Button>
      <Button disabled={isBusy} onClick={refresh}>
        Refresh Checks
      </Button>
    </Row>
  );
  return (
    <Panel title="Security & Recovery" tools={tools}>
      {error && <Notice tone="error">{error}</Notice>}
      <p>
        Database: {overview?.database ?? 'Checking'}
        <br />
        Media storage: {overview?.mediaStorage ?? 'Checking'}
        <br />
        Domain: {overview?.origin ?? 'Checking'}
      </p>
      <Disclosure title="Provider configuration">
        <ul className={css.rows}>
          {overview?.configuration.map(({ name, configured }) => (
            <li key={name}>
              <span>{name}</span> {configured ? 'Configured' : 'Not configured'}
            </li>
          ))}
        </ul>
      </Disclosure>
      {overview?.warnings.map((warning) => (
        <p key={warning} className={css.note}>
          {warning}
        </p>
      ))}
      {fields.map(([field, label, autoComplete]) => (
        <TextField
          key={field}
          type="password"
          label={label}
          autoComplete={autoComplete}
          disabled={isBusy}
          value={form[field]}
          onChange={({ target }) => backup.form.change({ [field]: target.value })}
        />
      ))}
      <Row>
        <Button tone="primary" disabled={isBusy} onClick={() => void backup.saveRecoveryBackup()}>
          {isBusy ? 'Exporting...' : 'Save Encrypted Recovery Backup'}
        </Button>
      </Row>
      {message.text && <Notice tone={message.kind === 'error' ? 'error' : 'info'}>{message.text}</Notice>}
      <p className={css.note}>Last export on this browser: {lastBackup || 'Not yet saved'}</p>
      <p className={css.note}>
        Source backups are separate. Keep a second copy off this computer. Browser connections may need reconnection
        after migration.
      </p>
    </Panel>
  );
}
