import type { PublishedContentEntry } from '../../project/model/published.ts';
import type { CueType } from '../../queue/model/cue.ts';
import { type Account, LOCAL_ADMIN_ID } from '../../shell/model/account.ts';
import { type LibraryItem, uniqueById } from './library-item.ts';
import { ALL_FOLDERS } from './library-state.ts';
import { expandContentPack } from './song-pack.ts';
import { songPackCatalog } from './song-pack-catalog.ts';

/** What an account finds in the library. */
export type LibraryView = {
  readonly items: readonly LibraryItem[];
  /** "All" first. */
  readonly folders: readonly string[];
  readonly counts: Readonly<Record<CueType, number>>;
};

type Sources = {
  readonly library: { readonly items: readonly LibraryItem[] };
  readonly project: { readonly published: readonly PublishedContentEntry[] };
};

let latest: { readonly sources: readonly unknown[]; readonly view: LibraryView } | undefined;

/**
 * The own items, then every pack for the administrator, or what was published for everybody else. Asked after every
 * operation, so it is the same record until one of its sources changes.
 */
export function libraryView({ library, project }: Sources, account: Account): LibraryView {
  const sources = [library.items, project.published, account.id];
  if (latest?.sources.every((source, index) => source === sources[index])) return latest.view;
  const offered =
    account.id === LOCAL_ADMIN_ID ? songPackCatalog.flatMap(expandContentPack) : project.published.flatMap(publicItem);
  const items = uniqueById(library.items, offered);
  const folders = [...new Set([ALL_FOLDERS, ...items.flatMap(({ folder }) => folder || []).sort()])];
  const counts = { song: 0, bible: 0, media: 0, announcement: 0 };
  for (const { type } of items) counts[type] += 1;
  latest = { sources, view: { items, folders, counts } };
  return latest.view;
}

function publicItem({ kind, item, publishedAt }: PublishedContentEntry): readonly LibraryItem[] {
  if (kind !== 'library' || !item) return [];
  const {
    folder = 'Public Updates',
    license = 'Public update',
    source = `Published ${new Date(publishedAt).toLocaleDateString()}`,
  } = item;
  return [{ ...item, folder, license, source }];
}
