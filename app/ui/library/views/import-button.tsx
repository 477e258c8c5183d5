/*
 * Reads a picked file as text and hands it, with its name, the account and the kind of content, to
 * the library's import operation. The wording and the accepted extensions come from a table looked
 * up by kind.
 */
import { useState } from 'react';
import { FileButton } from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { readTextFile } from '../engine/read-text-file.ts';
import { type ImportKind, importLibraryFile } from '../operations/imports.ts';

/**
 * A record over `ImportKind`, so a new kind does not compile until it has a label and an accept
 * list.
 */
const imports: Readonly<Record<ImportKind, { readonly label: string; readonly accept: string }>> = {
  songs: {
    label: 'Import songs',
    accept: '.txt,.csv,.tsv,.json,.md,.markdown,.pro,.cho,.chordpro,.xml,.html,.htm,.rtf,.srt',
  },
  bible: { label: 'Import Bible versions', accept: '.json,.txt,.csv' },
  plugin: { label: 'Import plugin', accept: '.json,.txt' },
};

export function ImportButton({ kind }: { readonly kind: ImportKind }) {
  const shell = useShell();
  const { label, accept } = imports[kind];
  const [busy, setBusy] = useState(false);

  async function read(file: File): Promise<void> {
    setBusy(true);
    try {
      shell.run(importLibraryFile, shell.account, { name: file.name, text: await readTextFile(file) }, kind);
    } catch (problem) {
      shell.say(sentenceOf(problem, `${file.name} could not be read`));
    } finally {
      // Runs after success and failure alike, so an unreadable file leaves a message but not a
      // button that stays busy.
      setBusy(false);
    }
  }

  return (
    <FileButton accept={accept} title={accept.replaceAll(',', ' ')} busy={busy} onFile={(file) => void read(file)}>
      {label}
    </FileButton>
  );
}
