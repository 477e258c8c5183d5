/*
 * Shows the recovery checks and saves an encrypted backup. The two halves are independent:
 * `useAnswer` fetches the checks with a status of its own, while the `recoveryBackup` engine holds
 * the form, the last export and another status, hence two status lines. Inputs write straight into
 * the engine's form, and saving passes no arguments because the engine already has them.
 */
import type { RecoveryOverview } from '../../../shared/recovery-backup.ts';
import { Button, Disclosure, Panel, Row, StatusLine, TextField } from '../../kit/index.ts';
import { download } from '../../shell/engine/download.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { limits, recoveryBackup } from '../engine/recovery-backup.ts';
import { OWNER_CHECKLIST_NAME, ownerChecklist } from '../model/owner-checklist.ts';
import css from './admin.module.css';
import { useAnswer } from './use-answer.ts';

/**
 * Each entry is a form field, its label and its autocomplete hint. `as const` keeps the field
 * names literal, so `form[field]` is checked by the compiler. The "new-password" hint tells
 * password managers not to fill in the stored administrator password as the passphrase.
 */
const fields = [
  ['password', 'Administrator password', 'current-password'],
  ['passphrase', 'New backup passphrase (16+ characters)', 'new-password'],
  ['confirmation', 'Confirm backup passphrase', 'new-password'],
] as const;

/**
 * Built in the browser from bundled text, so the guide can be had even when the checks fail to
 * load.
 */
const downloadOwnerChecklist = () =>
  download(new Blob([ownerChecklist], { type: 'text/markdown' }), OWNER_CHECKLIST_NAME);

export function AdminRecoveryPanel() {
  const backup = useEngine(recoveryBackup);
  // Subscribing to both signals redraws the panel on each keystroke in the form and after a new
  // export.
  const [form, lastBackup] = [useSignal(backup.form), useSignal(backup.lastBackup)];
  // This is the export's status, not that of the checks. A running export disables the refresh
  // button, the three fields and the save button; loading the checks disables none of them.
  const { isBusy } = useSignal(backup.status);
  // `overview` is undefined until an answer arrives. The three facts then read "Checking", and the
  // configuration and warning lists are simply left out.
  const { value: overview, status, refresh } = useAnswer<RecoveryOverview>('recovery', 'Checks unavailable.');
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
      <StatusLine of={status} />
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
      <StatusLine of={backup.status} />
      <p className={css.note}>Last export on this browser: {lastBackup || 'Not yet saved'}</p>
      {limits.map((limit) => (
        <p key={limit} className={css.note}>
          {limit}
        </p>
      ))}
      <p className={css.note}>
        Source backups are separate. Keep a second copy off this computer. Browser connections may need reconnection
        after migration.
      </p>
    </Panel>
  );
}
