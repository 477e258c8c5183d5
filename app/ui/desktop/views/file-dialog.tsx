/*
 * Lets the operator walk through folders and answers with one path, or with none when cancelled.
 * The host lists and creates folders; visit shows its reply, while look only asks whether a folder
 * is there. Typed words become a whole path before they are judged, so a name, a relative path and
 * a full one take the same way. Opening an entry, submitting the form and cancelling all end in
 * onAnswer, and closing the dialog is left to the caller.
 */
import { ArrowUp, Folder, FolderPlus } from 'lucide-react';
import { type FormEvent, useCallback, useEffect, useId, useRef, useState } from 'react';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import type { FileChoice, FolderEntry, FolderListing } from '../../../shared/host-dialogs.ts';
import { Button, Column, Dialog, Icon, Row, StatusLine, TextField } from '../../kit/index.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { splitPath, typedPath } from '../model/typed-path.ts';
import css from './file-dialog.module.css';
import { FolderEntries } from './folder-entries.tsx';

type FileDialogProps = {
  readonly choice: FileChoice;
  readonly folders: DesktopBridge['folders'];
  /** Without a path: cancelled. */
  readonly onAnswer: (path?: string) => void;
};

/**
 * Keyed by the purpose of the choice, so a new purpose needs its word here.
 */
const verbs = { open: 'Open', save: 'Save', folder: 'Use this folder' };

/** Chooses a file or a folder of this computer, on desktops that have no dialog for it. */
export function FileDialog({ choice, folders, onAnswer }: FileDialogProps) {
  const { purpose, title, filter, places } = choice;
  // Starts with the wanted path and no entries, so the path can be read before the host has
  // replied.
  const [listing, setListing] = useState<FolderListing>({ path: choice.folder, entries: [] });
  const [name, setName] = useState(choice.name);
  /** What is typed for a folder that is about to be made. */
  const [newFolder, setNewFolder] = useState<string>();
  const status = useStatus();
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // The submit button stands among the dialog's actions, outside the form, and is tied to it by
  // this id.
  const form = useId();
  // A choice of folder has no name field, so the list takes the focus in its place.
  const mainControl = purpose === 'folder' ? list : field;

  // Memoised because the effect below depends on it: a new function in each render would list the
  // starting folder again and again, and undo every step the operator takes.
  const visit = useCallback(
    (path: string, op: 'list' | 'create' = 'list') =>
      status.attempt(async () => {
        // Set only after the reply, so a folder that can't be opened leaves the present listing,
        // and the words typed for a new folder, as they are.
        setListing(await folders({ op, path }));
        setNewFolder(undefined);
      }, 'This folder can’t be opened'),
    [folders, status],
  );
  useEffect(() => void visit(choice.folder), [visit, choice.folder]);

  // A failure becomes undefined, which submit reads as no such folder. The listing on screen is
  // not touched.
  const look = (path: string) => folders({ op: 'list', path }).catch(() => undefined);

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    // Answers with the folder on screen, not with an entry that is merely marked in the list.
    if (purpose === 'folder') return onAnswer(listing.path);
    const typed = typedPath(name.trim(), listing.path);
    // Words that name a folder lead into it and don't answer: Songs typed in /home/ada opens
    // /home/ada/Songs. The proposed name returns to the field, since the typed one has been used
    // up.
    if (await look(typed)) {
      setName(choice.name);
      return void visit(typed);
    }
    const ending = filter ? `.${filter.extension}` : '';
    // With the extension txt, Easter becomes Easter.txt and EASTER.TXT stays as typed. Without a
    // filter the ending is empty, which any path ends with, so nothing is added.
    const path = typed.toLowerCase().endsWith(ending) ? typed : typed + ending;
    // Split only now, after the extension is added, so that the name can be compared with the
    // entries as they are listed.
    const [folder, file] = splitPath(path);
    // A slip of the finger is mended here, where everything else is still typed in.
    const around = await look(folder);
    // The folder has to exist for both purposes. Opening also needs an entry of exactly this name,
    // capitals included; saving may name a new file.
    if (!around) status.fail(`There is no folder ${folder}`);
    else if (purpose === 'save' || around.entries.some((entry) => entry.name === file)) onAnswer(path);
    else status.fail(`There is no “${file}” in this folder`);
  }

  function create(event: FormEvent): void {
    event.preventDefault();
    // A name of nothing but spaces is ignored, and the field stays open.
    if (!newFolder?.trim()) return;
    // Goes through typedPath like a file name, so a whole path is taken as it is and not put under
    // the open folder.
    void visit(typedPath(newFolder.trim(), listing.path), 'create');
    // The field for the new folder disappears once the visit succeeds; moving the focus now keeps
    // it from being lost with that field.
    mainControl.current?.focus();
  }

  // Serves the places as well as the list: a folder is entered, a file is the answer at once,
  // without the checks of submit.
  const open = ({ path, isFolder }: FolderEntry) => (isFolder ? void visit(path) : onAnswer(path));
  const { parent } = listing;
  // The list calls this too, and has no disabled button to stop it, so a folder without a parent
  // has to be caught here.
  const goUp = () => void (parent && visit(parent));

  return (
    <Dialog
      open
      title={title}
      width={680}
      initialFocus={mainControl}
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
          <Button icon aria-label="Parent folder" disabled={!parent} onClick={goUp}>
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
              <button
                key={place.path}
                type="button"
                className={css.entry}
                aria-current={place.path === listing.path || undefined}
                onClick={() => open(place)}
              >
                <Icon of={Folder} />
                <span>{place.name}</span>
              </button>
            ))}
          </nav>
          <FolderEntries
            ref={list}
            entries={listing.entries}
            emptyTitle={`No ${filter?.name ?? 'other folder'} here`}
            onMark={(file) => setName(file.name)}
            onOpen={open}
            onBack={goUp}
          />
        </div>
        <StatusLine of={status} />
        <form id={form} onSubmit={(event) => void submit(event)}>
          {purpose !== 'folder' && (
            <TextField
              ref={field}
              label="File name"
              value={name}
              onChange={({ currentTarget }) => setName(currentTarget.value)}
              onKeyDown={({ key }) => (key === 'ArrowUp' || key === 'ArrowDown') && list.current?.focus()}
              onFocus={({ currentTarget }) => currentTarget.setSelectionRange(0, stemLength(currentTarget.value))}
            />
          )}
        </form>
      </Column>
    </Dialog>
  );
}

/** Typing replaces the name and keeps its extension. */
const stemLength = (name: string) => name.replace(/\.[^./\\]*$/, '').length;
