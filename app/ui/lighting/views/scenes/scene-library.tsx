/*
 * Shows the lighting scenes as folders to walk through, with a selection that can be dragged,
 * moved or gathered into a new folder. The show itself belongs to the desk; kept here are just the
 * opened folder, the chosen ids and the anchor for ranges, and the rest is derived on each render.
 * An edit builds a new show from `desk.show` at the moment of the call and passes it to
 * `saveLightingLibrary`, whose answer decides whether the view follows. The toolbar and the
 * context menus share the same action objects.
 */
import { ChevronRight, Folder, FolderInput, FolderPlus, ListChecks, X } from 'lucide-react';
import { Fragment, type KeyboardEvent, useState } from 'react';
import type { SceneFolder } from '../../../../shared/lighting/show.ts';
import { starterServiceScenes } from '../../../../shared/lighting/starter-scenes.ts';
import { ActionList, Button, EmptyState, Icon, Row, StatusLine } from '../../../kit/index.ts';
import { nextSelection } from '../../../shell/model/selection.ts';
import { ControlMenuRegion } from '../../../shell/views/control-menu-host.tsx';
import { newLightId } from '../../engine/light-id.ts';
import { deleteSceneFolder, folderPath, moveScenesToFolder, scenesIn, withSceneFolder } from '../../model/scenes.ts';
import { withScenes } from '../../model/show-edits.ts';
import { useOpenDialog } from '../dialogs/lighting-dialogs.tsx';
import { useConsole, useDesk, useShow } from '../use-desk.ts';
import { FolderDialog } from './scene-dialogs.tsx';
import { SceneTile } from './scene-tile.tsx';
import css from './scenes.module.css';
import { useSceneDrag } from './use-scene-drag.ts';

/** Among the folders of the list. No id holds this sign. */
const TOP_LEVEL = '/';

export function SceneLibrary() {
  const desk = useConsole();
  const show = useShow();
  const openDialog = useOpenDialog();
  const hasLights = useDesk(({ workspace }) => workspace.selected.length > 0);
  // An empty id means the top level, here as in `open`, `move` and the drop targets.
  const [opened, setOpened] = useState('');
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [anchor, setAnchor] = useState('');
  const folders = show.sceneFolders ?? [];
  const path = folderPath(folders, opened);
  // Taken from the end of the path, not from `opened`, so an id for which no path is found falls
  // back to the top level.
  const folderId = path.at(-1)?.id ?? '';
  const scenes = scenesIn(show, folderId);
  const shownIds = scenes.map(({ id }) => id);
  // Drops ids whose scenes have been deleted since, so that the count and the moves cover existing
  // scenes only. The test is against the whole show, not just the open folder.
  const selection = chosen.filter((id) => show.scenes.some((scene) => scene.id === id));

  // The selection is cleared with each change of folder; otherwise a move could take along scenes
  // that are no longer in view.
  const open = (id: string) => {
    setOpened(id);
    setChosen([]);
  };
  // Follows the scenes into their folder once the save has succeeded. After a refusal, the open
  // folder and the selection stay as they were, ready for another try.
  const move = (ids: readonly string[], to: string) => {
    if (desk.saveLightingLibrary(moveScenesToFolder(desk.show, ids, to))) open(to);
  };
  const drag = useSceneDrag(move);
  // Without shift, the clicked scene becomes the anchor. A shift-click leaves the anchor alone, so
  // several in a row measure their range from the same scene, in the order of `shownIds`.
  const select = (id: string, shiftKey: boolean) => {
    setChosen(nextSelection(selection, id, shownIds, anchor, { shiftKey, toggle: true }));
    if (!shiftKey) setAnchor(id);
  };
  // Used with an empty list for a plain new folder, or with the selection to fill it.
  const createFolder = (moved: readonly string[]) => {
    const save = (name: string) => {
      const folder = { id: `folder-${crypto.randomUUID()}`, name, parentId: folderId || undefined };
      // Folder and moved scenes go into one save, so a refusal leaves neither half behind. `saved`
      // is returned because FolderDialog closes on it.
      const saved = desk.saveLightingLibrary(moveScenesToFolder(withSceneFolder(desk.show, folder), moved, folder.id));
      // An empty folder is not opened: the view stays where the new folder can be seen.
      if (saved && moved.length > 0) open(folder.id);
      return saved;
    };
    openDialog((close) => <FolderDialog onSave={save} onClose={close} />);
  };
  const folderActions = (folder: SceneFolder) => {
    // The spread keeps the folder's id and parent, so only the name differs from the folder the
    // menu was made for.
    const rename = (name: string) => desk.saveLightingLibrary(withSceneFolder(desk.show, { ...folder, name }));
    return [
      { label: 'Open folder', onSelect: () => open(folder.id) },
      {
        label: 'Rename folder…',
        onSelect: () => openDialog((close) => <FolderDialog folder={folder} onSave={rename} onClose={close} />),
      },
      {
        label: 'Delete folder…',
        danger: true,
        onSelect: () => desk.saveLightingLibrary(deleteSceneFolder(desk.show, folder.id)),
      },
    ];
  };
  // Ctrl+A or Cmd+A selects the scenes shown, and Escape clears them. A text input keeps its own
  // select-all, but a checkbox has no text to select, so the shortcut still works after ticking a
  // tile.
  const press = (event: KeyboardEvent) => {
    const isWriting = event.target instanceof HTMLInputElement && event.target.type !== 'checkbox';
    const selectsAll = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'a' && !isWriting;
    // Escape with nothing selected is left untouched, free for whatever else listens to it.
    if (!selectsAll && !(event.key === 'Escape' && selection.length > 0)) return;
    // Keeps the browser from selecting the text of the page as well.
    event.preventDefault();
    setChosen(selectsAll ? shownIds : []);
  };
  // Uses the lights selected at the click. The button for it is shown only while at least one
  // light is selected.
  const addTemplates = () =>
    desk.saveLightingLibrary(
      withScenes(desk.show, starterServiceScenes(desk.show, desk.workspace.selected, newLightId)),
    );

  const none = selection.length === 0;
  // Passes no scenes even when some are selected; `fromSelection` is the one that takes them
  // along.
  const newFolder = { label: 'New folder…', onSelect: () => createFolder([]) };
  const fromSelection = {
    label: 'Create folder from selected scenes…',
    disabled: none,
    onSelect: () => createFolder(selection),
  };
  const selectAll = {
    label: 'Select all scenes in this folder',
    disabled: scenes.length === 0,
    onSelect: () => setChosen(shownIds),
  };
  const clear = { label: 'Clear scene selection', disabled: none, onSelect: () => setChosen([]) };
  const libraryActions = [fromSelection, selectAll, clear];
  // `newFolder` gets `disabled: false` here because the toolbar reads that field from each entry.
  const tools = [
    ['New folder', FolderPlus, { ...newFolder, disabled: false }],
    ['Folder from selected scenes', FolderInput, fromSelection],
    ['Select all scenes', ListChecks, selectAll],
    ['Clear scene selection', X, clear],
  ] as const;

  // The list holds only the direct children of the open folder, a folder without a parent counting
  // as top level. The move menu offers the folders of each depth, and its `TOP_LEVEL` entry is
  // turned back into '' before `move` sees it.
  return (
    <ControlMenuRegion className={css.library} label="Scene library" actions={[newFolder, ...libraryActions]}>
      <section aria-label="Programmer scenes" data-midi-scope="lighting-scenes" onKeyDown={press}>
        <Row>
          <nav aria-label="Scene folders" className={css.path}>
            <Button tone="quiet" onClick={() => open('')} {...drag.target('')}>
              All scenes
            </Button>
            {path.map(({ id, name }) => (
              <Fragment key={id}>
                <Icon of={ChevronRight} />
                <Button tone="quiet" onClick={() => open(id)} {...drag.target(id)}>
                  {name}
                </Button>
              </Fragment>
            ))}
          </nav>
          <StatusLine>{!none && `${selection.length} scenes selected`}</StatusLine>
        </Row>
        <Row gap={0} data-context-actions>
          {tools.map(([label, icon, { disabled, onSelect }]) => (
            <Button
              key={label}
              icon
              tone="quiet"
              aria-label={label}
              title={label}
              disabled={disabled}
              onClick={onSelect}
            >
              <Icon of={icon} />
            </Button>
          ))}
          <ActionList
            grow
            aria-label="Move selected scenes to folder"
            title="Move selected scenes"
            prompt="Choose folder"
            of={[[TOP_LEVEL, 'All scenes / root'], ...folders.map(({ id, name }) => [id, name] as const)]}
            disabled={none}
            style={{ marginLeft: 6 }}
            onValue={(to) => move(selection, to === TOP_LEVEL ? '' : to)}
          />
        </Row>
        <section aria-label="Scene library items" className={css.items}>
          {folders
            .filter(({ parentId = '' }) => parentId === folderId)
            .map((folder) => (
              <ControlMenuRegion
                key={folder.id}
                className={css.folder}
                label={folder.name}
                detail="Scene folder"
                actions={folderActions(folder)}
              >
                <button
                  type="button"
                  aria-label={`Open scene folder ${folder.name}`}
                  onClick={() => open(folder.id)}
                  {...drag.target(folder.id)}
                >
                  <Icon of={Folder} />
                  <b>{folder.name}</b>
                </button>
              </ControlMenuRegion>
            ))}
          {scenes.map((scene) => {
            const selected = selection.includes(scene.id);
            // A selected tile drags the whole selection, any other tile goes alone: with A and B
            // selected, dragging B moves both, while dragging C moves C.
            const dragged = selected ? selection : [scene.id];
            return (
              <SceneTile
                key={scene.id}
                scene={scene}
                selected={selected}
                libraryActions={libraryActions}
                onSelect={(range) => select(scene.id, range)}
                onDragStart={(event) => {
                  // Dragging an unselected tile makes it the selection, so the marked tiles are
                  // the ones being moved.
                  setChosen(dragged);
                  drag.begin(event, dragged);
                }}
              />
            );
          })}
        </section>
        {scenes.length === 0 && (
          <EmptyState title="No scenes in this folder.">Set the faders, then save what is on stage.</EmptyState>
        )}
        {hasLights && <Button onClick={addTemplates}>Add editable service scenes</Button>}
      </section>
    </ControlMenuRegion>
  );
}
