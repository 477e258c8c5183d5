import { ArrowUp, FileText, Folder, FolderPlus } from 'lucide-react';
import { type FormEvent, useCallback, useEffect, useId, useRef, useState } from 'react';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import type { FileChoice, FolderEntry, FolderListing } from '../../../shared/host-dialogs.ts';
import { Button, Column, Dialog, EmptyState, Icon, Notice, Row, TextField } from '../../kit/index.ts';
import css from './file-dialog.module.css';

type FileDialogProps = {
  readonly choice: FileChoice;
  readonly folders: DesktopBridge['folders'];
  /** Without a path: cancelled. */
  readonly onAnswer: (path?: string) => void;
};

const verbs = { open: 'Open', save: 'Save', folder: 'Use this folder' };

/** Chooses a file or a folder of this computer, on desktops that have no dialog for it. */
export function FileDialog({ choice, folders, onAnswer }: FileDialogProps) {
  const { purpose, title, filter, places } = choice;
  const [listing, setListing] = useState<FolderListing>({ path: choice.folder, entries: [] });
  const [name, setName] = useState(choice.name);
  /** What is typed for a folder that is about to be made. */
  const [newFolder, setNewFolder] = useState<string>();
  const [problem, setProblem] = useState('');
  const field = useRef<HTMLInputElement>(null);
  const form = useId();

  const visit = useCallback(
    async (path: string, op: 'list' | 'create' = 'list') => {
      try {
        setListing(await folders({ op, path }));
        setNewFolder(undefined);
        setProblem('');
      } catch (refusal) {
        setProblem(refusal instanceof Error ? refusal.message : String(refusal));
      }
    },
    [folders],
  );
  useEffect(() => void visit(choice.folder), [visit, choice.folder]);

  const pathOf = (typed: string) => (typed.startsWith('/') ? typed : `${listing.path}/${typed}`);

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    if (purpose === 'folder') return onAnswer(listing.path);
    const path = pathOf(name.trim());
    const inside = await folders({ op: 'list', path }).catch(() => undefined);
    if (inside) {
      setListing(inside);
      return setName(choice.name);
    }
    const ending = purpose === 'save' && filter ? `.${filter.extension}` : '';
    onAnswer(path.toLowerCase().endsWith(ending) ? path : path + ending);
  }

  function create(event: FormEvent): void {
    event.preventDefault();
    if (newFolder?.trim()) void visit(pathOf(newFolder.trim()), 'create');
  }

  const pick = (entry: FolderEntry) => (entry.isFolder ? void visit(entry.path) : setName(entry.name));
  const { parent } = listing;

  return (
    <Dialog
      open
      title={title}
      width={680}
      initialFocus={purpose === 'folder' ? undefined : field}
      onClose={() => onAnswer()}
      actions={
        <>
          <Button onClick={() => onAnswer()}>Cancel</Button>
          <Button tone="primary" type="submit" form={form} disabled={purpose !== 'folder' && !name.trim()}>
            {verbs[purpose]}
          </Button>
        </>
      }
    >
      <Column gap={8}>
        <Row>
          <Button icon aria-label="Parent folder" disabled={!parent} onClick={() => parent && void visit(parent)}>
            <Icon of={ArrowUp} />
          </Button>
          <span className={css.path} title={listing.path}>
            {listing.path}
          </span>
          {purpose !== 'open' && (
            <Button
              pressed={newFolder !== undefined}
              onClick={() => setNewFolder(newFolder === undefined ? '' : undefined)}
            >
              <Icon of={FolderPlus} />
              New folder
            </Button>
          )}
        </Row>
        {newFolder !== undefined && (
          <form onSubmit={create}>
            <Row>
              <TextField
                grow
                autoFocus
                aria-label="Name of the new folder"
                placeholder="Name of the new folder"
                value={newFolder}
                onChange={({ currentTarget }) => setNewFolder(currentTarget.value)}
              />
              <Button type="submit">Create</Button>
            </Row>
          </form>
        )}
        <div className={css.browser}>
          <nav className={css.places} aria-label="Places">
            {places.map((place) => (
              <Entry key={place.path} entry={place} isChosen={place.path === listing.path} onPick={pick} />
            ))}
          </nav>
          <div className={css.entries}>
            {listing.entries.map((entry) => (
              <Entry key={entry.path} entry={entry} isChosen={entry.name === name} onPick={pick} onOpen={onAnswer} />
            ))}
            {listing.entries.length === 0 && <EmptyState title={`No ${filter?.name ?? 'other folder'} here`} />}
          </div>
        </div>
        {problem && <Notice tone="error">{problem}</Notice>}
        <form id={form} onSubmit={(event) => void submit(event)}>
          {purpose !== 'folder' && (
            <TextField
              ref={field}
              label="File name"
              value={name}
              onChange={({ currentTarget }) => setName(currentTarget.value)}
              onFocus={({ currentTarget }) => currentTarget.setSelectionRange(0, stemLength(currentTarget.value))}
            />
          )}
        </form>
      </Column>
    </Dialog>
  );
}

/** Typing replaces the name and keeps its extension. */
const stemLength = (name: string) => name.replace(/\.[^./]*$/, '').length;

type EntryProps = {
  readonly entry: FolderEntry;
  readonly isChosen: boolean;
  readonly onPick: (entry: FolderEntry) => void;
  /** A file was clicked twice. */
  readonly onOpen?: (path: string) => void;
};

function Entry({ entry, isChosen, onPick, onOpen }: EntryProps) {
  return (
    <button
      type="button"
      className={css.entry}
      aria-current={isChosen || undefined}
      onClick={({ detail: clicks }) => {
        // A folder opens with the first click: the second of two would hit whatever has taken its place.
        if (clicks < 2) onPick(entry);
        else if (isChosen && !entry.isFolder) onOpen?.(entry.path);
      }}
    >
      <Icon of={entry.isFolder ? Folder : FileText} />
      <span>{entry.name}</span>
    </button>
  );
}
