import type { Account } from '../../shell/model/account.ts';
import type { Operation } from '../../shell/operation.ts';
import { uniqueById } from '../model/library-item.ts';
import { ALL_FOLDERS } from '../model/library-state.ts';
import { mergeById } from '../model/merge-by-id.ts';
import { pluginKind } from '../model/plugin-import.ts';
import { importSongs } from '../model/song-import.ts';
import { withoutExtension } from '../model/text.ts';
import { parseTranslationList } from '../model/translation-list.ts';
import { withLibrary } from './change-library.ts';
import { andPublished } from './items.ts';

export type ImportKind = 'songs' | 'bible' | 'plugin';
type TextFile = { readonly name: string; readonly text: string };

const importers: Readonly<Record<ImportKind, Operation<[file: TextFile, account: Account]>>> = {
  songs(state, moment, { name, text }, account) {
    // Another account may have imported the same file, and no song can be deleted: one that is there comes to the top.
    const songs = importSongs(text, name).map((song) => ({
      ...song,
      id: moment.newId('library-song'),
      ...state.library.items.find((own) => own.name === song.name && own.content === song.content),
    }));
    if (songs.length === 0) return { say: 'No songs found in import' };
    // Whoever doesn't see them imports them again.
    const inSight = { type: 'song', folder: ALL_FOLDERS, search: '' } as const;
    const imported = withLibrary(state, { items: uniqueById(songs, state.library.items), ...inSight });
    return andPublished(
      { state: imported, say: `${songs.length} songs imported` },
      moment,
      account,
      songs,
      'Imported song',
    );
  },
  bible(state, _, { name, text }) {
    const versions = parseTranslationList(text, name);
    if (versions.length === 0) return { say: 'No Bible versions found in import' };
    return {
      state: withLibrary(state, { translations: mergeById(state.library.translations, versions) }),
      say: `${versions.length} Bible versions imported`,
    };
  },
  /** Only listed: nothing of the file is kept or run. */
  plugin(state, { newId }, { name, text }) {
    const plugin = { id: newId('plugin'), name: withoutExtension(name), detail: name, kind: pluginKind(text) };
    return {
      state: withLibrary(state, { pluginImports: [plugin, ...state.library.pluginImports] }),
      say: `${plugin.name} plugin imported`,
    };
  },
};

export const importLibraryFile: Operation<[account: Account, file: TextFile, kind: ImportKind]> = (
  state,
  moment,
  account,
  file,
  kind,
) => importers[kind](state, moment, file, account);
