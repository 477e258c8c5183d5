/*
 * Lists library items in a long list and lets them be cued, edited, selected and filed into
 * folders. One selection per account is shared by the rows, the drag and the bar below the list.
 * Dropping rows on a folder and pressing Move both end in the same `move`, which clears the
 * selection once the items are filed. The folder buttons also choose what is listed, and a context
 * menu repeats the row's actions, with publishing added for the local admin.
 */
import { type DragEvent, type MouseEvent, useState } from 'react';
import { onFirstPress } from '../../kit/first-press.ts';
import { Button, CheckBox, Column, EmptyState, ListRow, LongList, Row, TextField } from '../../kit/index.ts';
import { publishEntry } from '../../project/views/publish-entry.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { LOCAL_ADMIN_ID } from '../../shell/model/account.ts';
import { manageSelection } from '../../shell/views/manage-selection.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { droppedIds, LIBRARY_DRAG_TYPE, libraryDragData } from '../model/library-drag.ts';
import { type LibraryItem, placeOf } from '../model/library-item.ts';
import { ALL_FOLDERS } from '../model/library-state.ts';
import { changeLibrary } from '../operations/change-library.ts';
import { LONGEST_FOLDER_NAME, libraryItemToCue, moveLibraryItems, publishLibraryItem } from '../operations/items.ts';
import { openSongInBuilder } from '../operations/song-builder.ts';
import css from './library.module.css';

type LibraryItemsProps = {
  readonly items: readonly LibraryItem[];
  readonly folders: readonly string[];
  /** Another listing begins at its top. */
  readonly listing: string;
};

/** The listed items, to be sent to the playlist, selected, and filed into folders. */
export function LibraryItems({ items, folders, listing }: LibraryItemsProps) {
  const shell = useShell();
  const selection = manageSelection(shell.account.id);
  const openLibraryItemMenu = useLibraryItemMenu();
  // `randomUuid` is passed uncalled, so React runs it for the first render only and the token then
  // stays the same. It goes into the data of each drag and is given to `droppedIds` on a drop, so
  // a token made anew on each render would no longer match.
  const [dragToken] = useState(randomUuid);
  const [folderName, setFolderName] = useState('');
  // The ids in the order shown, worked out when a click needs them. "All" uses them too, so it
  // selects what is listed now and not the whole library.
  const listed = () => items.map(({ id }) => id);

  // Shared by the drop and the Move button. The selection is cleared only when the run returns a
  // state; otherwise the rows stay selected and the move can be tried again. An empty folder name
  // files the items under no folder.
  function move(ids: readonly string[], folder: string): void {
    if (shell.run(moveLibraryItems, shell.account, ids, folder).state) selection.clear();
  }

  // A selected row takes the whole selection with it, any other row only itself, and the selection
  // follows. With a and b selected, dragging a carries [a, b]; dragging c carries [c] and leaves
  // only c selected.
  function drag({ dataTransfer }: DragEvent, id: string): void {
    const ids = selection.ids.includes(id) ? selection.ids : [id];
    selection.setIds(ids);
    dataTransfer.effectAllowed = 'move';
    dataTransfer.setData(LIBRARY_DRAG_TYPE, libraryDragData(dragToken, ids));
  }

  // The row and its check box both report to `selection.choose`. The check box passes `toggle:
  // true`, so ticking one row adds to the selection or takes from it without a modifier key. It is
  // `readOnly` because its tick is drawn from the selection and has no change handler of its own.
  const row = (item: LibraryItem) => {
    const { id, name, type, license } = item;
    const selected = selection.ids.includes(id);
    return (
      <ListRow
        key={id}
        oneLine
        title={<span title={type === 'song' ? 'Double-click to edit this song' : undefined}>{name}</span>}
        detail={placeOf(item, license)}
        selected={selected}
        draggable
        onDragStart={(event) => drag(event, id)}
        onClick={(click) => selection.choose(id, listed(), click)}
        onDoubleClick={() => shell.run(openSongInBuilder, item)}
        onContextMenu={(event) => openLibraryItemMenu(event, item)}
        check={
          <CheckBox
            aria-label={`Select library item ${name}`}
            title="Select"
            checked={selected}
            readOnly
            onClick={({ shiftKey }) => selection.choose(id, listed(), { shiftKey, toggle: true })}
          />
        }
        actions={<Button onClick={onFirstPress(() => shell.run(libraryItemToCue, item))}>Add to Playlist</Button>}
      />
    );
  };

  return (
    <>
      <Folders folders={folders} onDrop={(data, folder) => move(droppedIds(data, dragToken), folder)} />
      {items.length > 0 ? (
        <LongList key={listing} aria-label="Library items" items={items}>
          {row}
        </LongList>
      ) : (
        <Column grow style={{ justifyContent: 'center', minHeight: 'auto' }}>
          <EmptyState title="Nothing here">Choose another folder or search, or add content below.</EmptyState>
        </Column>
      )}
      <Row role="group" aria-label="Library selection" gap={4}>
        <Button tone="quiet" aria-label="Select all library items" onClick={() => selection.all(listed())}>
          All
        </Button>
        <Button tone="quiet" aria-label="Clear library selection" onClick={selection.clear}>
          Clear
        </Button>
        <span className={css.selected}>{selection.ids.length} items selected</span>
        <TextField
          grow
          aria-label="Selected library items folder"
          placeholder="Folder name"
          maxLength={LONGEST_FOLDER_NAME}
          value={folderName}
          onChange={({ target }) => setFolderName(target.value)}
        />
        <Button
          aria-label="Move selected library items"
          disabled={selection.ids.length === 0}
          onClick={() => move(selection.ids, folderName.trim())}
        >
          Move
        </Button>
      </Row>
    </>
  );
}

/**
 * `data` is the raw text of the drag, which the parent decodes because it holds the token;
 * `folder` is empty for no folder.
 */
type FoldersProps = { readonly folders: readonly string[]; readonly onDrop: (data: string, folder: string) => void };

/** A click lists the folder; rows dropped on it are filed there, on "All" under none. */
function Folders({ folders, onDrop }: FoldersProps) {
  const shell = useShell();
  const shown = useSelected(({ library }) => library.folder);
  // The folder beneath a drag, kept apart from `shown`, the folder that is listed: hovering
  // highlights a button without changing the list.
  const [under, setUnder] = useState<string>();
  return (
    <fieldset className={css.folders} aria-label="Library folders">
      {folders.map((folder) => (
        <Button
          key={folder}
          tone={folder === under ? 'primary' : 'quiet'}
          pressed={folder === shown}
          onClick={() => shell.run(changeLibrary, { folder })}
          onDragOver={(event) => {
            // While a drag is under way the browser reveals the types of its data but not the data
            // itself, so the type is all that can be tested here. Files or text from elsewhere
            // return early and are not accepted.
            if (!event.dataTransfer.types.includes(LIBRARY_DRAG_TYPE)) return;
            // An element accepts a drop only if the default of its dragover is prevented; without
            // this `onDrop` would not fire.
            event.preventDefault();
            setUnder(folder);
          }}
          onDragLeave={() => setUnder(undefined)}
          onDrop={(event) => {
            event.preventDefault();
            // A drop is not followed by a dragleave, so the highlight has to be taken away here as
            // well.
            setUnder(undefined);
            // "All" is a listing and not a folder, so it is passed on as the empty name.
            onDrop(event.dataTransfer.getData(LIBRARY_DRAG_TYPE), folder === ALL_FOLDERS ? '' : folder);
          }}
        >
          {folder}
        </Button>
      ))}
    </fieldset>
  );
}

function useLibraryItemMenu() {
  const shell = useShell();
  const openContextMenu = useContextMenu();
  return (event: MouseEvent, item: LibraryItem) => {
    const add = () => shell.run(libraryItemToCue, item);
    // An entry that does not apply evaluates to `false` and is filtered out before the menu opens.
    // An item that is no song, under an account other than the local admin, keeps two entries.
    const actions = [
      { label: 'Add to playlist', onSelect: add },
      item.type === 'song' && { label: 'Edit song', onSelect: () => shell.run(openSongInBuilder, item) },
      { label: 'Copy as new cue', onSelect: add },
      shell.account.id === LOCAL_ADMIN_ID &&
        publishEntry(shell.state.project, () => shell.run(publishLibraryItem, shell.account, item)),
    ];
    openContextMenu(
      event,
      item.name,
      actions.filter((action) => action !== false),
      placeOf(item),
    );
  };
}
