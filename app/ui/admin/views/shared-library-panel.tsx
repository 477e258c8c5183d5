/*
 * Publishes LUT and background files to the library that all users share, and removes entries from
 * it. The panel keeps no state of its own: each input writes a partial change into
 * `publisher.state`, and `publish` takes no arguments because it works from that state. The
 * publisher's status feeds both the status line and the `busy` flag.
 */
import {
  Button,
  Choice,
  Disclosure,
  FileButton,
  Panel,
  Row,
  StatusLine,
  TextField,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { libraryPublisher } from '../engine/library-publisher.ts';
import css from './admin.module.css';

/**
 * Changing the asset type also empties `files`, because the picker accepts .cube for one type and
 * MP4 for the other, and a mixed selection must not be published. Publishing needs at least one
 * file and a collection that isn't just spaces; the name may stay blank. Removal is handed to
 * `withDeleteConfirmation` as a callback, so a click alone doesn't call `remove`.
 */
export function AdminSharedLibraryPanel() {
  const publisher = useEngine(libraryPublisher);
  // `kind`, `name`, `collection` and `files` are the draft being prepared, while `items` and
  // `summary` tell of the library. A change names only its own fields: typing a name after picking
  // two files keeps both files.
  const { items, summary, kind, name, collection, files } = useSignal(publisher.state);
  // While busy, the inputs, the publish button and the remove buttons are all disabled, so the
  // draft can't be altered from here in the middle of an upload or removal.
  const { isBusy: busy } = useSignal(publisher.status);
  return (
    <Panel title="Shared LUTs and backgrounds" tools={<span className={css.note}>{summary}</span>}>
      <p>Publish your LUTs and MP4 backgrounds for all users. Background posters are created automatically.</p>
      <Row style={{ alignItems: 'end' }}>
        <Choice
          grow
          label="Asset type"
          disabled={busy}
          of={{ lut: 'LUTs (.cube)', background: 'Motion backgrounds (MP4)' }}
          value={kind}
          onValue={(chosen) => publisher.state.change({ kind: chosen, files: [] })}
        />
        <FileButton
          disabled={busy}
          accept={kind === 'lut' ? '.cube' : '.mp4,video/mp4'}
          onFiles={(files) => publisher.state.change({ files })}
        >
          Files
        </FileButton>
      </Row>
      {files.length > 0 && (
        <Disclosure title={`${files.length} ${files.length === 1 ? 'file' : 'files'} selected`}>
          <p className={css.lines}>{files.map((file) => file.name).join('\n')}</p>
        </Disclosure>
      )}
      <Row>
        <TextField
          grow
          label="Name (single file)"
          maxLength={120}
          disabled={busy}
          value={name}
          onChange={({ target }) => publisher.state.change({ name: target.value })}
        />
        <TextField
          grow
          label="Collection"
          maxLength={100}
          disabled={busy}
          value={collection}
          onChange={({ target }) => publisher.state.change({ collection: target.value })}
        />
      </Row>
      <Row>
        <Button
          tone="primary"
          disabled={busy || files.length === 0 || !collection.trim()}
          onClick={() => void publisher.publish()}
        >
          Publish selected files for everyone
        </Button>
      </Row>
      <StatusLine of={publisher.status} />
      <p className={css.note}>3D .cube LUTs (2–65 points) or browser-compatible MP4 · 32 MB per file</p>
      <ul className={css.rows}>
        {items.map((item) => (
          <li key={item.id}>
            <span>{`${item.name} · ${item.kind} · ${item.collection}`}</span>
            <Button
              tone="quiet"
              disabled={busy}
              onClick={withDeleteConfirmation(
                () => void publisher.remove(item.id),
                `Remove ${item.name} from the shared library? Existing offline copies and projects are retained.`,
              )}
            >
              Remove from shared library
            </Button>
          </li>
        ))}
      </ul>
    </Panel>
  );
}
