import { useMemo } from 'react';
import { onFirstPress } from '../../kit/first-press.ts';
import { Button, Choice, Column, Disclosure, Row, TextArea, TextField, Tile } from '../../kit/index.ts';
import { PublishScopeControl } from '../../project/views/publish-scope-control.tsx';
import { type CueType, cueCategoryLabel } from '../../queue/model/cue.ts';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { type LibraryItem, placeOf } from '../model/library-item.ts';
import { songSuggestions, visibleLibraryItems } from '../model/library-search.ts';
import type { LibraryState } from '../model/library-state.ts';
import { type LibraryView, libraryView } from '../model/library-view.ts';
import { changeLibrary } from '../operations/change-library.ts';
import { libraryItemToCue, saveCustomLibraryItem, showLibraryType } from '../operations/items.ts';
import css from './library.module.css';
import { LibraryItems } from './library-items.tsx';
import { useAddingField } from './use-adding-field.ts';

export function ContentLibrary() {
  const shell = useShell();
  const { items, folders, counts } = useSelected((state) => libraryView(state, shell.account));
  const type = useSelected(({ library }) => library.type);
  const folder = useSelected(({ library }) => library.folder);
  const search = useSelected(({ library }) => library.search);
  const visible = useMemo(() => visibleLibraryItems(items, { type, folder, search }), [items, type, folder, search]);
  const suggestions = useMemo(() => (type === 'song' ? songSuggestions(items, search) : []), [items, type, search]);
  const add = (song: LibraryItem) => shell.run(libraryItemToCue, song);
  const searchField = useAddingField(() => {
    const [best] = suggestions;
    return best !== undefined && add(best).state !== undefined;
  });

  return (
    <WindowPanel
      id="library-content"
      label="Content Library"
      aria-label="Content Library"
      overline="Library"
      title="Content"
      tools={<span className={css.muted}>{visible.length} visible</span>}
      style={{ flex: '6 1 400px' }}
    >
      <Types chosen={type} counts={counts} />
      <Row>
        {type === 'song' && (
          <TextField
            grow
            type="search"
            aria-label="Search song library"
            placeholder="Quick search songs..."
            value={search}
            onChange={({ target }) => shell.run(changeLibrary, { search: target.value })}
            {...searchField}
          />
        )}
        <Choice
          aria-label="Library folder"
          style={{ width: 150 }}
          of={folders}
          value={folder}
          onValue={(chosen) => shell.run(changeLibrary, { folder: chosen })}
        />
      </Row>
      {suggestions.length > 0 && (
        <fieldset className={css.suggestions} aria-label="Song suggestions">
          {suggestions.map((song, index) => (
            <Tile
              key={song.id}
              title={song.name}
              detail={placeOf(song)}
              chosen={index === 0 || undefined}
              onClick={onFirstPress(() => add(song))}
            />
          ))}
        </fieldset>
      )}
      <LibraryItems items={visible} folders={folders} listing={JSON.stringify([type, folder, search])} />
      <NewItemForm />
    </WindowPanel>
  );
}

function Types({ chosen, counts }: { readonly chosen: CueType; readonly counts: LibraryView['counts'] }) {
  const shell = useShell();
  const versions = useSelected(({ library }) => library.translations.length);
  const notes = [
    ['bible', `${versions} versions`],
    ['song', 'Ready'],
    ['announcement', 'Lower thirds'],
    ['media', 'Ready'],
  ] as const;
  return (
    <div className={css.types}>
      {notes.map(([type, note]) => (
        <Button key={type} title={note} pressed={type === chosen} onClick={() => shell.run(showLibraryType, type)}>
          {cueCategoryLabel(type)} <b>{counts[type]}</b>
        </Button>
      ))}
    </div>
  );
}

function NewItemForm() {
  const shell = useShell();
  const form = useSelected(({ library }) => library.newItem);
  const change = (part: Partial<LibraryState['newItem']>) =>
    shell.run(changeLibrary, { newItem: { ...form, ...part } });
  return (
    <Disclosure title="Add content" state={form.name}>
      <Column>
        <PublishScopeControl label="Save library item" />
        <Row>
          <Choice
            aria-label="Library item type"
            of={{ song: 'Song', bible: 'Bible', media: 'Media', announcement: 'Announcement' }}
            value={form.type}
            onValue={(type) => change({ type })}
          />
          <TextField
            grow
            aria-label="Library item name"
            placeholder="Name"
            value={form.name}
            onChange={({ target }) => change({ name: target.value })}
          />
          <TextField
            grow
            aria-label="Library item detail"
            placeholder="Detail"
            value={form.detail}
            onChange={({ target }) => change({ detail: target.value })}
          />
        </Row>
        <Row style={{ alignItems: 'end' }}>
          <TextArea
            grow
            aria-label="Library item content"
            placeholder="Reusable content"
            value={form.content}
            onChange={({ target }) => change({ content: target.value })}
          />
          <Button tone="primary" onClick={onFirstPress(useRun(saveCustomLibraryItem, shell.account))}>
            Save
          </Button>
        </Row>
      </Column>
    </Disclosure>
  );
}
