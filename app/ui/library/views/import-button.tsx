import { FileButton } from '../../kit/index.ts';
import { useShell } from '../../shell/use-shell.ts';
import { type ImportKind, importLibraryFile } from '../operations/imports.ts';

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
  const read = (file: File) =>
    file.text().then(
      (text) => shell.run(importLibraryFile, shell.account, { name: file.name, text }, kind),
      () => shell.say(`${file.name} could not be read`),
    );
  return (
    <FileButton accept={accept} title={accept.replaceAll(',', ' ')} onFile={(file) => void read(file)}>
      {label}
    </FileButton>
  );
}
