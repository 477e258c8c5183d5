import type { SharedBackground } from '../../../shared/background-pack.ts';
import type { BackgroundKind } from '../../../shared/remote-command.ts';
import { BACKGROUNDS_A_PAGE, type RemoteItem } from '../../../shared/remote-state.ts';
import type { LibraryItem } from '../../library/model/library-item.ts';
import { asTyped } from '../../library/model/library-search.ts';
import {
  type ProceduralBackgroundPreset,
  proceduralBackgroundPresets,
} from '../../library/model/procedural-backgrounds.ts';
import { isVideoAsset, type UserAsset } from '../../program/model/live-background.ts';
import { catalogOf } from '../../shell/model/remote-area.ts';

const MOST_LIBRARY_ITEMS = 100;

/** Where the phones stand in the library and among the backgrounds. The operator's own search is another one. */
export type Browsing = {
  readonly libraryQuery: string;
  readonly backgroundQuery: string;
  readonly backgroundSelected: string;
  readonly backgroundKind: BackgroundKind;
  readonly backgroundPage: number;
};

export const initialBrowsing: Browsing = {
  libraryQuery: '',
  backgroundQuery: '',
  backgroundSelected: '',
  backgroundKind: 'All',
  backgroundPage: 0,
};

export type BackgroundSource = { readonly preset: ProceduralBackgroundPreset } | { readonly asset: UserAsset };

export type RemoteBackground = Pick<RemoteItem, 'id' | 'name' | 'detail'> & {
  readonly kind: Exclude<BackgroundKind, 'All'>;
  readonly source: BackgroundSource;
};

const holds = (query: string, ...texts: readonly (string | undefined)[]): boolean =>
  query === '' || asTyped(texts.join(' ')).includes(asTyped(query));

export const isPreviewable = ({ type }: LibraryItem): boolean => type === 'song' || type === 'bible';

export function remoteLibraryList(items: readonly LibraryItem[], query: string): readonly RemoteItem[] {
  const found = items.filter((item) => isPreviewable(item) && holds(query, item.name, item.detail, item.content));
  return catalogOf(found, ({ id, name, type, detail }) => ({ id, name, kind: type, detail }), MOST_LIBRARY_ITEMS);
}

/** `idOf` hides the keys: phones never learn where a file is kept. */
export function remoteBackgrounds(
  shared: readonly SharedBackground[],
  uploads: readonly UserAsset[],
  idOf: (key: string) => string,
): readonly RemoteBackground[] {
  return [
    ...proceduralBackgroundPresets.map(
      (preset): RemoteBackground => ({
        id: `preset:${preset.id}`,
        name: preset.name,
        kind: 'Generated',
        detail: preset.category,
        source: { preset },
      }),
    ),
    ...shared.map(
      ({ key, name, url, contentType, size, collection }): RemoteBackground => ({
        id: idOf(`shared:${key}`),
        name,
        kind: 'Shared',
        detail: collection,
        source: { asset: { key, name, url, contentType, size, uploadedAt: '' } },
      }),
    ),
    ...uploads.filter(isVideoAsset).map(
      (asset): RemoteBackground => ({
        id: idOf(`upload:${asset.key}`),
        name: asset.name,
        kind: 'Uploaded video',
        source: { asset },
      }),
    ),
  ];
}

export const filteredBackgrounds = (all: readonly RemoteBackground[], filter: BackgroundKind, query: string) =>
  all.filter(({ name, kind, detail }) => (filter === 'All' || kind === filter) && holds(query, name, kind, detail));

export const pageWithin = (page: number, count: number): number =>
  Math.min(page, Math.max(0, Math.ceil(count / BACKGROUNDS_A_PAGE) - 1));
