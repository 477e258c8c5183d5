/*
 * Offers export and import of the venue layouts as files. Importing takes two steps: a chosen file
 * is read first, and while `files.review` holds a result, a warning compares the number of
 * imported and current venues. Only accepting it puts the imported venues in place; cancelling
 * drops the review.
 */
import { Button, FileButton, Notice, Panel } from '../../kit/index.ts';
import { bringIntoSight } from '../../kit/use-in-sight.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import css from './screens-workspace.module.css';
import { useVenue } from './use-screens.ts';

export function LayoutFilesPanel() {
  const { files } = useEngine(screensDesk);
  // Nothing is under review when this is empty, and the whole confirmation block is then left out.
  const review = useSignal(files.review);
  const { layouts, editable } = useVenue();
  // What can't be read may be replaced, but not edited.
  const mayImport = editable || layouts.storageError !== null;
  return (
    <Panel title="Layout files">
      <div className={css.pair}>
        <Button disabled={layouts.storageError !== null} onClick={() => files.export()}>
          Export layouts
        </Button>
        <FileButton disabled={!mayImport} accept=".json,application/json" onFile={(file) => files.read(file)}>
          Import layouts
        </FileButton>
      </div>
      {review && (
        <div ref={bringIntoSight} className={css.fields}>
          <Notice tone="warn">
            {review.collection.venues.length} imported venues will replace {layouts.collection.venues.length} current
            venues, including unsaved edits. Display assignments will be cleared. Existing saved layouts stay unchanged
            until Save layouts.
          </Notice>
          <Button tone="warn" disabled={!mayImport} onClick={() => files.accept()}>
            Use imported layouts
          </Button>
          <Button onClick={() => files.cancel()}>Cancel import</Button>
        </div>
      )}
    </Panel>
  );
}
