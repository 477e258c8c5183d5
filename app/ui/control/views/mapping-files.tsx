import { useEffect, useRef, useState } from 'react';
import { refuseUnless } from '../../../shared/refusal.ts';
import { Button, FileButton, Row } from '../../kit/index.ts';
import { downloadJson } from '../../shell/engine/download.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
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

type MappingFilesProps = { readonly catalog: readonly WorkspaceMidiCommand[]; readonly say: (status: string) => void };

/** Export, and an import that changes nothing until the operator has seen it and chosen how it is merged. */
export function MappingFiles({ catalog, say }: MappingFilesProps) {
  const shell = useShell();
  const midi = useEngine(workspaceMidi);
  const [staged, setStaged] = useState<ReviewedMappings>();
  const reviews = useRef(0);
  useEffect(() => () => void reviews.current++, []);
  const listText = () => JSON.stringify(shell.state.control.midiBindings);

  function save(): void {
    try {
      const { json, count, omitted } = exportProjectMidiMappings(shell.state.control.midiBindings, catalog);
      downloadJson(json, 'corvellan-workspace-midi.json');
      const excess =
        count > MOST_MAPPINGS ? ` / the file holds more than the ${MOST_MAPPINGS} that an import takes` : '';
      say(`Exported ${count} exact mappings; ${omitted} legacy or unsupported mappings retained but omitted${excess}`);
    } catch (problem) {
      say(sentenceOf(problem, 'Export failed'));
    }
  }

  async function review(file: File): Promise<void> {
    const [own, expected] = [++reviews.current, listText()];
    try {
      refuseUnless(file.size <= LARGEST_MAPPING_FILE, FILE_TOO_LARGE);
      const bindings = checkImportedMidiMappings(await file.text(), catalog);
      if (own !== reviews.current) return;
      refuseUnless(listText() === expected, 'Mappings changed while reading; choose the file again');
      refuseUnless(bindings.length > 0, 'This file has no supported workspace mappings');
      setStaged({ bindings, expected });
      say(`${bindings.length} mappings reviewed / choose how input conflicts are handled`);
    } catch (problem) {
      if (own === reviews.current) end(sentenceOf(problem, 'Import failed'));
    }
  }

  function apply(reviewed: ReviewedMappings, policy: ConflictPolicy): void {
    try {
      shell.run(applyImportedMidiMappings, reviewed, policy);
      midi.disconnectWorkspaceMidi();
      end('Mappings imported / MIDI disconnected / click Connect MIDI when ready');
    } catch (problem) {
      say(sentenceOf(problem, 'Import failed'));
    }
  }

  function end(status: string): void {
    reviews.current += 1;
    setStaged(undefined);
    say(status);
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
            <Button tone="quiet" onClick={() => end('Import cancelled / existing mappings retained')}>
              Cancel import
            </Button>
          </Row>
        </fieldset>
      )}
    </>
  );
}
