import type { Operation } from '../../shell/operation.ts';
import { uniqueById } from '../model/library-item.ts';
import { ALL_FOLDERS } from '../model/library-state.ts';
import { expandContentPack, NO_LYRICS_YET, type SongPack } from '../model/song-pack.ts';
import { withLibrary } from './change-library.ts';

/** Includes a pack and shows its folder. An entry whose lyrics the operator has completed stays as it is. */
export const addContentPack: Operation<[pack: SongPack]> = (state, _, pack) => {
  const { items, installedPackIds } = state.library;
  const completed = new Map(items.filter(({ content }) => content !== NO_LYRICS_YET).map((item) => [item.id, item]));
  const entries = expandContentPack(pack).map((entry) => completed.get(entry.id) ?? entry);
  const included = withLibrary(state, {
    items: uniqueById(entries, items),
    installedPackIds: [...new Set([...installedPackIds, pack.id])],
    type: 'song',
    folder: pack.folder,
  });
  return {
    state: { ...included, workspace: { ...state.workspace, active: 'library' } },
    say: `${pack.name} added to Library`,
  };
};

/** Completed entries go with it: whoever calls this has asked. */
export const removeContentPack: Operation<[pack: SongPack]> = (state, _, pack) => {
  const { items, installedPackIds, folder } = state.library;
  return {
    state: withLibrary(state, {
      items: items.filter(({ packId }) => packId !== pack.id),
      installedPackIds: installedPackIds.filter((id) => id !== pack.id),
      folder: folder === pack.folder ? ALL_FOLDERS : folder,
    }),
    say: `${pack.name} removed from this Library`,
  };
};
