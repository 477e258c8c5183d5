/*
 * Draws the state of the global snapshots panel and passes presses back to it. The panel object
 * holds the list, the status and what can be undone, and the view follows it by subscription; only
 * the typed name and a count of saves live here. While `busy` is set, the buttons and fields are
 * disabled, so no second action starts from here during the first.
 */
import { Camera, EllipsisVertical } from 'lucide-react';
import { type SubmitEvent, useState, useSyncExternalStore } from 'react';
import { onFirstPress } from '../../kit/first-press.ts';
import { Button, Icon, NameField, Popover, TextField, withDeleteConfirmation } from '../../kit/index.ts';
import { type GlobalSnapshotsPanel, globalSnapshotsPanel } from '../engine/global-snapshots-panel.ts';
import { LONGEST_NAME, type SnapshotMetadata } from '../model/global-snapshot.ts';
import css from './snapshot-bar.module.css';
import { useEngine } from './use-engine.ts';

/** The account's snapshots: one press sets up every tab for a song or moment. */
export function SnapshotBar() {
  const panel = useEngine(globalSnapshotsPanel);
  // React compares `panel.state` by identity: it must stay the same object until something
  // changes, or rendering would not come to rest. `subscribe` is handed over bare, so it has to
  // work without being called on `panel`.
  const { snapshots, busy, status, recalled, canUndo } = useSyncExternalStore(panel.subscribe, () => panel.state);
  const [name, setName] = useState('');
  // After each save a new, shut popover: an open one would cover the snapshots, and a closing one keep the keys.
  const [saves, setSaves] = useState(0);

  const save = async (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // When nothing was saved, the name stays in the field and the popover stays as it is, ready
    // for another try.
    if (!(await panel.save(name))) return;
    // The name lives outside the popover, so a new popover alone would not empty the field.
    setName('');
    // The count is the popover's `key`: going from 0 to 1 makes React drop the old one and mount
    // another.
    setSaves(saves + 1);
  };
  return (
    <section className={css.bar} aria-label="Global snapshots" aria-busy={busy}>
      <Popover
        key={saves}
        title="Save a song or moment"
        button={
          <Button disabled={busy}>
            <Icon of={Camera} />
            Snapshot
          </Button>
        }
      >
        <form className={css.form} onSubmit={save}>
          <TextField
            aria-label="Snapshot name"
            placeholder="Song or moment name"
            maxLength={LONGEST_NAME}
            value={name}
            disabled={busy}
            onChange={({ currentTarget }) => setName(currentTarget.value)}
          />
          <Button type="submit" tone="primary" disabled={busy}>
            Save global snapshot
          </Button>
        </form>
      </Popover>
      <ul className={css.list}>
        {snapshots.map((snapshot) => (
          <li key={snapshot.id} className={css.snapshot}>
            <Button
              size="large"
              title={snapshot.name}
              disabled={busy}
              pressed={snapshot.id === recalled}
              onClick={onFirstPress(() => panel.recall(snapshot.id))}
            >
              <span className={css.name}>{snapshot.name}</span>
            </Button>
            <Manage snapshot={snapshot} panel={panel} busy={busy} />
          </li>
        ))}
      </ul>
      <Button tone="quiet" disabled={busy || !canUndo} onClick={() => void panel.undo()}>
        Undo recall
      </Button>
      <output className={css.status} title={status}>
        {status}
      </output>
    </section>
  );
}

type ManageProps = {
  readonly snapshot: SnapshotMetadata;
  readonly panel: GlobalSnapshotsPanel;
  readonly busy: boolean;
};

/**
 * What can be done with one snapshot. Deleting goes through a confirmation, while renaming and
 * updating start at once. The promises are not awaited here, so the view learns of the outcome
 * through the panel's state.
 */
function Manage({ snapshot, panel, busy }: ManageProps) {
  return (
    <Popover
      title={snapshot.name}
      button={
        <Button tone="quiet" icon disabled={busy} aria-label={`Manage ${snapshot.name}`}>
          <Icon of={EllipsisVertical} />
        </Button>
      }
    >
      <div className={css.form}>
        <NameField
          label="Rename"
          maxLength={LONGEST_NAME}
          value={snapshot.name}
          disabled={busy}
          onDone={(name) => void panel.rename(snapshot, name)}
        />
        <Button disabled={busy} onClick={() => void panel.update(snapshot)}>
          Update to current setup
        </Button>
        <Button
          disabled={busy}
          onClick={withDeleteConfirmation(() => void panel.delete(snapshot), `Delete snapshot: ${snapshot.name}`)}
        >
          Delete snapshot
        </Button>
        <p className={css.status}>Saved {new Date(snapshot.savedAt).toLocaleString()}</p>
      </div>
    </Popover>
  );
}
