import { useEffect, useRef, useState } from 'react';
import { refuseUnless } from '../../../shared/refusal.ts';
import { Button, FileButton, Row } from '../../kit/index.ts';
import { downloadJson } from '../../shell/engine/download.ts';
import type { Status } from '../../shell/status.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { workspaceMidi } from '../engine/workspace-midi.ts';
import type { WorkspaceMidiCommand } from '../model/commands.ts';
import {
  type ConflictPolicy,
  checkImportedMidiMappings,
  exportProjectMidiMappings,
  FILE_TOO_LARGE,
  LARGEST_MAPPING_FILE,
  MOST_MAPPINGS,
} from '../model/mapping-file.ts';
import { applyImportedMidiMappings, type ReviewedMappings } from '../operations/mappings.ts';
import css from './mappings-panel.module.css';

type MappingFilesProps = { readonly catalog: readonly WorkspaceMidiCommand[]; readonly status: Status };

/** Export, and an import that changes nothing until the operator has seen it and chosen how it is merged. */
export function MappingFiles({ catalog, status }: MappingFilesProps) {
  const shell = useShell();
  const midi = useEngine(workspaceMidi);
  const [staged, setStaged] = useState<ReviewedMappings>();
  const reviews = useRef(0);
  useEffect(() => () => void reviews.current++, []);
  const listText = () => JSON.stringify(shell.state.control.midiBindings);

  const save = () =>
    status.attempt(() => {
      const { json, count, omitted } = exportProjectMidiMappings(shell.state.control.midiBindings, catalog);
      downloadJson(json, 'corvellan-workspace-midi.json');
      const excess =
        count > MOST_MAPPINGS ? ` / the file holds more than the ${MOST_MAPPINGS} that an import takes` : '';
      return `Exported ${count} exact mappings; ${omitted} legacy or unsupported mappings retained but omitted${excess}`;
    }, 'Export failed');

  function review(file: File): void {
    forget();
    const [own, expected] = [reviews.current, listText()];
    void status.attempt(async () => {
      refuseUnless(file.size <= LARGEST_MAPPING_FILE, FILE_TOO_LARGE);
      const bindings = checkImportedMidiMappings(await file.text(), catalog);
      if (own !== reviews.current) return undefined;
      refuseUnless(listText() === expected, 'Mappings changed while reading; choose the file again');
      refuseUnless(bindings.length > 0, 'This file has no supported workspace mappings');
      setStaged({ bindings, expected });
      return `${bindings.length} mappings reviewed / choose how input conflicts are handled`;
    }, 'Import failed');
  }

  const apply = (reviewed: ReviewedMappings, policy: ConflictPolicy) =>
    status.attempt(() => {
      shell.run(applyImportedMidiMappings, reviewed, policy);
      midi.disconnectWorkspaceMidi();
      forget();
      return 'Mappings imported / MIDI disconnected / click Connect MIDI when ready';
    }, 'Import failed');

  function cancel(): void {
    forget();
    status.say('Import cancelled / existing mappings retained');
  }

  function forget(): void {
    reviews.current += 1;
    setStaged(undefined);
  }

  return (
    <>
      <Row wrap>
        <Button onClick={save}>Export workspace mappings</Button>
        <FileButton accept="application/json,.json" onFile={review}>
          Review mapping file
        </FileButton>
      </Row>
      {staged && (
        <fieldset aria-label="Apply imported workspace mappings" className={css.staged}>
          <p>Import has been parsed but has not changed the project.</p>
          <Row wrap>
            <Button onClick={() => apply(staged, 'replace-conflicts')}>Replace mappings on the same input</Button>
            <Button onClick={() => apply(staged, 'keep-existing')}>Keep existing input mappings</Button>
            <Button tone="quiet" onClick={cancel}>
              Cancel import
            </Button>
          </Row>
        </fieldset>
      )}
    </>
  );
}
