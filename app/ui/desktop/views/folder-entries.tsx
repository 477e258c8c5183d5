/*
 * Draws a folder's entries as a listbox in which the container holds the keyboard focus and one
 * row at most is marked. The mark is kept as a path, and its index is looked up again on each
 * render, so it lapses by itself once the entries no longer hold that path. Keys and clicks share
 * the same marking step, which tells the parent about files but not about folders.
 */
import { FileText, Folder } from 'lucide-react';
import { type KeyboardEvent, type Ref, useEffect, useId, useRef, useState } from 'react';
import type { FolderEntry } from '../../../shared/host-dialogs.ts';
import { EmptyState, Icon } from '../../kit/index.ts';
import css from './file-dialog.module.css';

type FolderEntriesProps = {
  readonly ref: Ref<HTMLDivElement>;
  readonly entries: readonly FolderEntry[];
  /** What stands there when there are none. */
  readonly emptyTitle: string;
  /** A file was clicked once, or walked to. */
  readonly onMark: (file: FolderEntry) => void;
  readonly onOpen: (entry: FolderEntry) => void;
  readonly onBack: () => void;
};

/** What a folder holds. The list itself has the focus, and so keeps it from one folder to the next. */
export function FolderEntries({ ref, entries, emptyTitle, onMark, onOpen, onBack }: FolderEntriesProps) {
  const id = useId();
  const row = useRef<HTMLButtonElement>(null);
  const [markedPath, setMarkedPath] = useState<string>();
  // Without a match this is -1 and entries[-1] is undefined, so nothing is marked. ArrowDown then
  // goes to entries[0], while ArrowUp asks for entries[-2] and does nothing.
  const place = entries.findIndex(({ path }) => path === markedPath);
  const marked = entries[place];

  useEffect(() => {
    if (marked) row.current?.scrollIntoView({ block: 'nearest' });
  }, [marked]);

  function mark(entry: FolderEntry | undefined): void {
    // The arrows rely on this at both ends: past the last row, or before the first, there is no
    // entry, and the mark stays where it was instead of wrapping round.
    if (!entry) return;
    setMarkedPath(entry.path);
    if (!entry.isFolder) onMark(entry);
  }

  const keys: Readonly<Record<string, () => void>> = {
    ArrowDown: () => mark(entries[place + 1]),
    ArrowUp: () => mark(entries[place - 1]),
    Home: () => mark(entries[0]),
    End: () => mark(entries.at(-1)),
    Enter: () => marked && onOpen(marked),
    Backspace: onBack,
  };

  function press(event: KeyboardEvent): void {
    // Keys without an action, such as Tab, keep what the browser does with them.
    const action = keys[event.key];
    if (!action) return;
    event.preventDefault();
    action();
  }

  function click(entry: FolderEntry, clicks: number): void {
    // A folder opens with the first click: the second of two would hit whatever has taken its place.
    if (clicks < 2) (entry.isFolder ? onOpen : mark)(entry);
    else if (entry === marked && !entry.isFolder) onOpen(entry);
  }

  // A press on a row would move the focus to its button, so onFocus hands it back to the list.
  // Screen readers learn of the marked row through aria-activedescendant.
  return (
    <div
      ref={ref}
      className={css.entries}
      role="listbox"
      aria-label="In this folder"
      aria-activedescendant={marked && `${id}-${place}`}
      tabIndex={0}
      onKeyDown={press}
      onFocus={({ target, currentTarget }) => target !== currentTarget && currentTarget.focus()}
    >
      {entries.map((entry, index) => (
        <button
          key={entry.path}
          ref={entry === marked ? row : undefined}
          id={`${id}-${index}`}
          type="button"
          role="option"
          tabIndex={-1}
          className={css.entry}
          aria-selected={entry === marked}
          onClick={({ detail }) => click(entry, detail)}
        >
          <Icon of={entry.isFolder ? Folder : FileText} />
          <span>{entry.name}</span>
        </button>
      ))}
      {entries.length === 0 && <EmptyState title={emptyTitle} />}
    </div>
  );
}
